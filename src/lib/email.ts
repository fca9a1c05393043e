import { readFilled } from './read.ts'

/** Trimmed and in lower case, as the database compares addresses; empty for anything but a text. */
export const normalizeEmail = (value: unknown): string => readFilled(value)?.toLowerCase() ?? ''

/** With these an address would be another one, or two, or reach the same mailbox under another name. */
const strange = /[\s<>"(),:;[\]\\\u00AD\u200B-\u200F\u2060\u3002\uFF0E\uFF61\uFEFF]/

export const isEmail = (address: string): boolean =>
  /^[^@]+@[^@]+\.[^@.]+$/.test(address) && !strange.test(address)
