import * as v from 'valibot';

/** How Valibot ends a message: with or without what it expected. */
const RECEIVED = /(?: but r|: R)eceived [^]*$/;

export interface SchemaIssue {
  path: string;
  message: string;
}

/** What a schema found wrong. Texts that came in stay out of the messages, which are made to be logged. */
export function schemaIssues(issues: readonly v.BaseIssue<unknown>[]): SchemaIssue[] {
  return issues.map((issue) => ({
    path: v.getDotPath(issue) ?? '',
    message: typeof issue.input === 'string' ? issue.message.replace(RECEIVED, '') : issue.message,
  }));
}

export function schemaIssuesText(issues: readonly v.BaseIssue<unknown>[]): string {
  return schemaIssues(issues)
    .map(({ path, message }) => `${path}: ${message}`)
    .join(', ');
}
