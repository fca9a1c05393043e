/*
 * Holds the starting lists of a closing: the documents that the tracker offers to begin with, and
 * the paper names that fill a new investor's collection.
 */
import type { ClosingDocument } from './papers.ts'

/**
 * Each type has to be a key of documentTypes, by which the tracker groups its rows.
 */
export const usualDocuments: readonly Omit<ClosingDocument, 'id'>[] = [
  ['agreement', 'Share purchase agreement'],
  ['agreement', 'Shareholders’ agreement'],
  ['corporate', 'Amended articles'],
  ['corporate', 'Board consent'],
  ['corporate', 'Shareholder consent'],
  ['disclosure', 'Disclosure schedule'],
  ['ancillary', 'Side letters'],
  ['ancillary', 'Legal opinion'],
].map(([type, name]) => ({ type: type!, name: name!, status: 'not_started' }))

export const usualPapers = [
  'Proof of identity',
  'Proof of address',
  'Register extract',
  'Beneficial owners',
  'Source of funds',
]
