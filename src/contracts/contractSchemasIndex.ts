// Every schema by its name. The player itself takes its few from playerSchemas.ts.
export * from './apiContracts';
