/*
 * Describes limited partners as a register: where their records are kept, which statuses they move
 * through and which fields they have. The stages in `partnerStages` feed both the statuses and the
 * choices of the stage field, so a stage added there turns up in both. Amounts are entered and
 * shown through the shared parts for millions.
 */
import { Landmark } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { Millions, MillionsInput } from '../parts/money.tsx'
import { labelled, partnerStages, partnerTypes } from '../records/choices.ts'
import { type PartnerEntry, partnerEntries } from '../records/entries.ts'

/** Whoever puts money into the fund itself. */
export const partners = defineRegister<PartnerEntry>({
  id: 'purselo-partner',
  noun: 'limited partner',
  icon: Landmark,
  hint: 'While the fund raises money: whom you speak with, and how much they have promised.',
  records: partnerEntries,
  statuses: {
    column: 'stage',
    values: Object.fromEntries(
      labelled(partnerStages).map(({ value, label, tone = 'neutral' }) => [
        value,
        { label, tone, verb: `Move to ${label.toLowerCase()}` },
      ]),
    ),
  },
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'type',
      label: 'Type',
      kind: 'choice',
      choices: labelled(partnerTypes),
      initial: 'family_office',
      required: true,
      isKept: true,
      width: 140,
    },
    {
      key: 'stage',
      label: 'Stage',
      kind: 'choice',
      choices: labelled(partnerStages).map(({ value, label }) => ({ value, label })),
      initial: 'identified',
      required: true,
      list: false,
    },
    { key: 'contact_person', label: 'Contact' },
    { key: 'email', label: 'E-mail', kind: 'email', list: 'more' },
    {
      key: 'target_commitment',
      label: 'Hoped for ($M)',
      kind: 'decimal',
      width: 150,
      input: MillionsInput,
      // The cell and `MillionsInput` belong together: whatever the input stores, this must read in
      // the same unit. The promised amount below keeps the same pair.
      cell: ({ target_commitment }) => <Millions amount={target_commitment} />,
    },
    {
      key: 'actual_commitment',
      label: 'Promised ($M)',
      kind: 'decimal',
      width: 150,
      input: MillionsInput,
      // The figures above the register sum this amount, which is separate from the hoped one, so a
      // partner can have either without the other.
      cell: ({ actual_commitment }) => <Millions amount={actual_commitment} />,
    },
    { key: 'notes', label: 'Notes', kind: 'long', list: false },
  ],
})
