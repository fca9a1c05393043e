import type { StarterSheet } from '../workbooks.ts'
import { menaStartups } from './startups.ts'

/** The workbooks that a new workspace begins with, in their order. */
export const starterSheets: readonly StarterSheet[] = [menaStartups]
