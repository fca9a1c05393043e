/*
 * Shows one sample register twice, first as a table and then as cards, with editing allowed. The
 * sample loans go into `keptEntries`, whose records `defineRegister` ties to fields and statuses;
 * the second register is a copy of the first with a `card` added. Both therefore work on the same
 * records and the same scope.
 */
import { Check, Laptop, Undo2 } from 'lucide-react'
import { SampleMark } from '#core/live/SampleMark.tsx'
import { sampleScope } from '#core/live/sampleRows.ts'
import { SampleSuite } from '#core/ui/gallery/SampleSuite.tsx'
import { keptEntries } from './keptEntries.ts'
import { RegisterView } from './RegisterView.tsx'
import { defineRegister } from './register.ts'

interface Loan {
  id: string
  item: string
  holder: string
  status: string
  value: number
  currency: string
  due_on: string | null
  /**
   * Stamped by the step to `back`; no form asks for it.
   */
  returned_at: string | null
  tags: string[]
}

/**
 * Holder, status and value are matched to the item by position, so a further item needs a value in
 * each array. The month is '0' plus the index and two: index 3 gives '05', and the pattern holds
 * up to index 7, which gives '09'.
 */
const loans: Loan[] = ['Laptop 14"', 'Access card', 'Company car', 'Tower light'].map(
  (item, i) => ({
    id: String(i),
    item,
    holder: ['Amara Okafor', 'Benedikt Lindqvist-Søndergaard', 'Chidi Eze', 'Dolores Vega'][i]!,
    status: ['out', 'asked', 'back', 'out'][i]!,
    value: [1890, 25, 31_400, 640][i]!,
    currency: i === 2 ? 'EUR' : 'USD',
    due_on: i === 1 ? null : `2027-0${i + 2}-15`,
    returned_at: i === 2 ? '2027-01-04T09:30:00Z' : null,
    tags: i % 2 ? [] : ['insured'],
  }),
)
/** The small lists of an app, here with samples alone. A kind with rules of its own has `defineRecords`. */
const entries = keptEntries('gallery_entries' as never, { samples: { loan: loans } })

/**
 * The statuses form a chain: `asked` leads to `out` and `out` to `back`. `asked` has no verb, so
 * no step leads there. The money field names the `currency` field, whose choice decides the code
 * beside the amount.
 */
const register = defineRegister<Loan>({
  id: 'loan',
  noun: 'loan',
  icon: Laptop,
  hint: 'What the company lends to its people is listed here.',
  records: entries.of('loan'),
  fields: [
    { key: 'item', label: 'Item', required: true },
    { key: 'holder', label: 'Holder', required: true },
    { key: 'value', label: 'Value', kind: 'money', currency: 'currency' },
    {
      key: 'currency',
      label: 'Currency',
      kind: 'choice',
      initial: 'USD',
      list: false,
      choices: ['USD', 'EUR', 'NOK'].map((value) => ({ value, label: value })),
    },
    { key: 'due_on', label: 'Due back', kind: 'day' },
    { key: 'returned_at', label: 'Returned', kind: 'moment', form: false },
    { key: 'status', label: 'Status', list: false, form: false },
    { key: 'tags', label: 'Tags', kind: 'tags', isWide: true },
  ],
  statuses: {
    column: 'status',
    values: {
      asked: { label: 'Asked for', tone: 'warning' },
      out: { label: 'Lent', tone: 'primary', verb: 'Hand out', icon: Check, from: ['asked'] },
      back: {
        label: 'Returned',
        tone: 'success',
        verb: 'Take back',
        icon: Undo2,
        from: ['out'],
        stamps: 'returned_at',
      },
    },
  },
})
/**
 * The id must differ, since command ids and the values kept for the next entry are built from it:
 * 'loan.add' here becomes 'loan-card.add'.
 */
const cards = defineRegister<Loan>({
  ...register,
  id: 'loan-card',
  // Leaves out the third argument, the next steps; they are still offered in the card's menu.
  card: ({ item, holder }, status) => (
    <>
      <p className="truncate font-medium">{item}</p>
      <p className="truncate text-muted-foreground">{holder}</p>
      {status}
    </>
  ),
})

/** Lists that people keep: one description gives the table or cards, the dialog and the steps between statuses. */
export default function Registers() {
  return (
    <SampleSuite apps={[]} path="/">
      <SampleMark />
      <div className="flex flex-col gap-4">
        <RegisterView register={register} scopeId={sampleScope} canEdit />
        <div className="mt-6 flex flex-col gap-4">
          <RegisterView register={cards} scopeId={sampleScope} canEdit />
        </div>
      </div>
    </SampleSuite>
  )
}
