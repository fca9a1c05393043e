/*
 * Tells the generic register how to treat citations: where the records come from, which fields are
 * listed and edited, and how one is copied into a brief.
 */
import { BookMarked, Copy } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { copyText } from '#core/ui/copyText.ts'
import { localToday } from '#lib/day.ts'
import { practiceAreas } from '#lib/legal/practice.ts'
import { entries } from '../records/entries.ts'

/** A citation that the practice has looked up once. */
export interface LegalCitation {
  id: string
  title: string
  citation_text: string
  court?: string
  year?: number
  category: string
  key_holding?: string
  /** As the Bluebook writes it. */
  bluebook?: string
}

export const citations = entries.of<LegalCitation>('citation')

export const citationRegister = defineRegister<LegalCitation>({
  id: 'citation',
  noun: 'citation',
  icon: BookMarked,
  hint: 'Looked up once, and ready for the next brief.',
  records: citations,
  fields: [
    { key: 'title', label: 'Title', required: true, isWide: true },
    { key: 'citation_text', label: 'Citation', required: true, width: 210 },
    { key: 'court', label: 'Court', list: 'more' },
    {
      key: 'year',
      label: 'Year',
      kind: 'number',
      isPlain: true,
      width: 80,
      // Cut from the front of the day string, so '2031-05-09' gives '2031'.
      initial: () => localToday().slice(0, 4),
    },
    {
      key: 'category',
      label: 'Practice area',
      kind: 'choice',
      required: true,
      initial: 'contract',
      choices: Object.entries(practiceAreas).map(([value, label]) => ({ value, label })),
    },
    { key: 'key_holding', label: 'Holding', kind: 'long' },
    { key: 'bluebook', label: 'Bluebook', isWide: true, list: 'more' },
  ],
  // The citation's id is part of the action's id, which keeps the copy actions of two rows apart.
  actions: ({ id, bluebook, title, citation_text }) => [
    {
      id: `citation.copy.${id}`,
      label: 'Copy for a brief',
      icon: Copy,
      // An empty bluebook falls through as well as a missing one, because of || in place of ??.
      // Title 'A v. B' with citation '1 X 2' is then copied as 'A v. B, 1 X 2'.
      run: () => copyText(bluebook || `${title}, ${citation_text}`),
    },
  ],
})
