import { keptEntries } from '#core/registers/keptEntries.ts'
import { usualRequirements } from '#lib/legal/compliance.ts'
import { sampleCitations } from './samples/citations.ts'
import { sampleContacts } from './samples/contacts.ts'
import { samplePrecedents } from './samples/precedents.ts'

/** The small lists of a practice: contacts, sources and checklists. */
export const entries = keptEntries('juriva_entries', {
  texts: ['summary', 'key_holding', 'notes', 'details', 'remediation'],
  samples: {
    contact: sampleContacts,
    precedent: samplePrecedents,
    citation: sampleCitations,
    requirement: usualRequirements,
  },
})
