/*
 * Defines the register of holdings: its columns, form fields, checks and status changes, used by
 * both the portfolio table and the holding's edit dialog. Rows are stored as they were entered,
 * and the multiple and IRR cells turn a row into a holding with `holdingOf` and let worth.ts fill
 * in what nobody entered. The cells therefore follow the same rules as the panel.
 */
import { BriefcaseBusiness } from 'lucide-react'
import { keptRecords } from '#core/registers/keptRecords.ts'
import { defineRegister } from '#core/registers/register.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { localToday } from '#lib/day.ts'
import { CompanyChoice } from '../parts/CompanyChoice.tsx'
import { SectorTag } from '../parts/marks.tsx'
import { Millions, MillionsInput } from '../parts/money.tsx'
import { holdingStatuses, labelled, optionsOf, roundTypes, sectors } from '../records/choices.ts'
import { type HoldingRow, holdingOf, holdingRows, newHoldingRow } from '../records/rows.ts'
import { MultipleInput } from './MultipleInput.tsx'
import { irrOf, multipleOf } from './worth.ts'

/** "2.5x", or nothing while nobody knows. */
export const writeMultiple = (multiple: number | undefined) =>
  multiple === undefined ? '' : `${writeFigure(multiple, 1)}x`

/**
 * The statuses come from the shared choices, with a neutral tone where none is given. Each one
 * carries a stamp for the exit day: 'today' for 'exited' and null for the others, so that the day
 * belongs to an exit alone.
 */
export const holdings = defineRegister<HoldingRow>({
  id: 'purselo-holding',
  noun: 'holding',
  icon: BriefcaseBusiness,
  hint: 'Each investment stands here once its deal is marked as invested. Earlier ones can be added.',
  records: keptRecords(holdingRows, newHoldingRow),
  statuses: {
    column: 'status',
    values: Object.fromEntries(
      labelled(holdingStatuses).map(({ value, label, tone = 'neutral' }) => [
        value,
        {
          label,
          tone,
          verb: `Mark as ${label.toLowerCase()}`,
          stamps: { exited_on: value === 'exited' ? 'today' : null },
        },
      ]),
    ),
  },
  fields: [
    { key: 'company_name', label: 'Company', required: true },
    { key: 'company_id', label: 'In our list', list: false, input: CompanyChoice },
    {
      key: 'sector',
      label: 'Sector',
      kind: 'choice',
      choices: optionsOf(sectors),
      initial: 'SaaS',
      required: true,
      width: 130,
      spare: 1,
      cell: ({ sector }) => <SectorTag sector={sector} />,
    },
    {
      key: 'round_type',
      label: 'Round',
      kind: 'choice',
      choices: optionsOf(roundTypes),
      initial: 'Seed',
      required: true,
      width: 100,
      spare: 2,
    },
    {
      key: 'invested_amount',
      label: 'Invested ($M)',
      kind: 'decimal',
      blank: 0,
      width: 140,
      input: MillionsInput,
      // The row holds dollars; millions are just the way in which the input and this cell write
      // them.
      cell: ({ invested_amount }) => <Millions amount={invested_amount} />,
    },
    {
      key: 'current_valuation',
      label: 'Company valuation ($M)',
      kind: 'decimal',
      list: false,
      input: MillionsInput,
    },
    {
      key: 'ownership_pct',
      label: 'Ownership (%)',
      kind: 'decimal',
      width: 145,
      spare: 3,
      // Exactly 100 passes, and so does an empty value.
      check: (value) => (Number(value) > 100 ? 'From 0 to 100.' : undefined),
    },
    {
      key: 'moic',
      label: 'Multiple',
      kind: 'decimal',
      help: 'What it is worth or brought, in times of what was paid. Worked out from the valuation without it.',
      input: MultipleInput,
      width: 100,
      // Shows the worked-out multiple, not the bare column. With 2M invested and 10% of a company
      // valued at 40M, the worth is 4M and the multiple 2, though `moic` is empty.
      cell: (row) => writeMultiple(multipleOf(holdingOf(row))),
      // Sorts by the number, since as text "10x" would come before "2.5x".
      sortBy: (row) => multipleOf(holdingOf(row)),
    },
    {
      key: 'irr',
      label: 'IRR (%)',
      kind: 'decimal',
      allowNegative: true,
      width: 90,
      spare: 4,
      help: 'Worked out from the second year on without it.',
      // An entered IRR wins unless the holding is written off. Otherwise it needs a known worth,
      // the dates and at least 365 days between them.
      cell: (row) => writeFigure(irrOf(holdingOf(row), localToday())),
      sortBy: (row) => irrOf(holdingOf(row), localToday()),
    },
    { key: 'invested_at', label: 'Invested on', kind: 'day', width: 120 },
    {
      key: 'exited_on',
      label: 'Exited on',
      kind: 'day',
      list: 'more',
      form: 'change',
      // Days compare as text, year first: an exit on 2024-03-01 is refused for an investment of
      // 2024-05-10. The same day passes, and so does a missing one.
      check: (day, { invested_at }) =>
        day && invested_at && day < String(invested_at) ? 'Before the investment.' : undefined,
    },
    { key: 'board_seat', label: 'We have a board seat', kind: 'flag', list: false },
    { key: 'notes', label: 'Notes', kind: 'long', list: false, form: 'change' },
  ],
})
