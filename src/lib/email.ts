import { readFilled } from './read.ts'

/** Trimmed and in lower case, as the database compares addresses; empty for anything but a text. */
export const normalizeEmail = (value: unknown): string => readFilled(value)?.toLowerCase() ?? ''

export const isEmail = (address: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address)
