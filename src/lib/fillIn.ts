import { escapeHtml } from './text.ts'

/** A text with what its names in double braces stand for. In HTML, which is the usual case, values are text and never markup. */
export const fillIn = (
  text: string,
  fields: Record<string, unknown>,
  write: (value: string) => string = escapeHtml,
): string =>
  text.replace(/\{\{\s*([\w .-]+?)\s*\}\}/g, (_, name: string) => write(String(fields[name] ?? '')))
