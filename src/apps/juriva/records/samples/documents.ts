/*
 * Builds a store of documents, one for each listed matter, and holds two drafts of a lease as rich
 * text. The documents are dated from the moment the store is first opened, while the drafts are
 * constants with fixed dates in their text.
 */
import { sampleScope } from '#core/live/sampleRows.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import type { LegalDocument } from '../documents.ts'
import { sampleRows } from '../sampled.ts'

/**
 * The last two numbers are the pages and the days since the last update. The matter alone makes
 * the document's id, so a second row for the same matter would clash with the first.
 */
const listed = [
  ['lease', 'Answer to the notice', 'letter', 'review', 2, 0],
  ['patent', 'Reply brief on claim construction', 'brief', 'draft', 18, 1],
  ['merger', 'Share purchase agreement', 'contract', 'draft', 42, 2],
  ['dismissal', 'Claim for reinstatement', 'pleading', 'final', 9, 5],
  ['archive', 'Settlement agreement', 'contract', 'filed', 12, 90],
] as const

const at = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()

/**
 * Each document is created ten days before its last update: the archive row, with 90, was created
 * 100 days ago.
 */
export const sampleDocuments = sampleRows<LegalDocument>(() =>
  listed.map(([matter, title, document_type, status, pages, days]) => ({
    id: `sample-document-${matter}`,
    workspace_id: sampleScope,
    matter_id: `sample-${matter}`,
    title,
    document_type,
    status,
    pages,
    agreement_id: null,
    created_by: null,
    created_at: at(days + 10),
    updated_at: at(days),
  })),
)

/**
 * The drafts are built from these two nodes. They differ by changed words (2029 and 2027, six
 * months and three), by an added paragraph on the yearly rise and by one left out under the last
 * heading.
 */
const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const heading = (text: string) => ({
  type: 'heading',
  attrs: { level: 2 },
  content: [{ type: 'text', text }],
})

/** Two drafts of one agreement, to try a comparison with. */
export const sampleDrafts: readonly [RichDocument, RichDocument] = [
  {
    type: 'doc',
    content: [
      heading('1. Term'),
      paragraph('The lease ends on 31 December 2029.'),
      paragraph('Either party may give notice six months before.'),
      heading('2. Rent'),
      paragraph('The rent is 12,000 a month, due on the first working day.'),
      paragraph('The tenant insures the building.'),
      heading('3. Governing law'),
      paragraph('The law of the place of the warehouse applies.'),
    ],
  },
  {
    type: 'doc',
    content: [
      heading('1. Term'),
      paragraph('The lease ends on 31 December 2027.'),
      paragraph('Either party may give notice three months before.'),
      heading('2. Rent'),
      paragraph('The rent is 12,000 a month, due on the first working day.'),
      paragraph('It rises by four per cent each year.'),
      paragraph('The tenant insures the building.'),
      heading('3. Governing law'),
    ],
  },
]
