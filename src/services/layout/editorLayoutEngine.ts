/** The rules of designed pages, for those who draw them and for those who edit them. */
export * from './document/LayoutBlock';
export * from './document/LayoutDocument';
export * from './document/goods';
export * from './drawing/colors';
export * from './drawing/movement';
export * from './drawing/scaling';
export * from './editing/builders';
export * from './editing/changes';
export * from './editing/scaleDivergence';
export * from './products/exhibition';
export * from './products/priceTable';
export * from './products/prices';
