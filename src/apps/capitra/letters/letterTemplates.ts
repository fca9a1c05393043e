/*
 * Defines the register in which a company keeps its own letter templates, and offers them together
 * with the ready-made ones. The hook reads the same records that the register edits, so a template
 * saved there can be chosen when writing a letter.
 */
import { FileText } from 'lucide-react'
import { useMemo } from 'react'
import { defineRegister } from '#core/registers/register.ts'
import { type OutreachTemplate, outreachTemplates } from '#lib/fundraising/letters.ts'
import { companyEntries, useEntryRows } from '../records/entries.ts'

export const letterTemplates = defineRegister<OutreachTemplate>({
  id: 'letter-template',
  noun: 'template',
  icon: FileText,
  hint: 'Letters that you write often. The ready-made ones are offered as well.',
  records: companyEntries<OutreachTemplate>('letter_template'),
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'category', label: 'Category', initial: 'Outreach' },
    { key: 'subject', label: 'Subject', required: true, isWide: true },
    {
      key: 'body',
      label: 'Text',
      kind: 'long',
      required: true,
      list: false,
      help: '{{name}}, {{firm}}, {{company}}, {{round}}, {{sender}} and {{link}}, which opens the data room, are filled in.',
    },
  ],
})

/** One's own first, then the ready-made ones. */
export function useLetterTemplates(): readonly OutreachTemplate[] {
  const own = useEntryRows(letterTemplates.records)
  // The list stays the same object until one's own templates change, so what depends on it isn't
  // worked out again at each render.
  return useMemo(() => [...own, ...outreachTemplates], [own])
}
