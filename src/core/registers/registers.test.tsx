// @vitest-environment jsdom
import { cleanup, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { FileText } from 'lucide-react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ConfirmHost } from '#core/ui/confirm.tsx'
import { TooltipProvider } from '#core/ui/Tooltip.tsx'
import { RegisterView } from './RegisterView.tsx'
import { defineRegister } from './register.ts'

interface Request {
  id: string
  title: string
  days: number | null
  starts_at: string
  kind: string
  place: string | null
  tags: string[]
  status: string
  decided_at: string | null
  is_settled: boolean
}

/**
 * The kind is "away", so the dialog asks for the place. The start has seconds and milliseconds,
 * which a dialog that shows only minutes could lose on saving.
 */
const stored: Request = {
  id: 'r1',
  title: 'Conference',
  days: 2,
  starts_at: '2027-03-04T09:30:41.123+00:00',
  kind: 'away',
  place: 'Oslo',
  tags: ['paid'],
  status: 'asked',
  decided_at: null,
  is_settled: false,
}
const records = {
  scope: 'workspace_id',
  // Gives the same single row whatever was added or changed, so the tests judge by the calls to
  // `add` and `update` and not by the list.
  useList: () => {
    const rows = [stored]
    return { rows, isLoading: false, query: { data: rows, error: null, refetch: vi.fn() } }
  },
  add: vi.fn(async (_: object) => {}),
  update: vi.fn(async (_: object) => {}),
  remove: vi.fn(async (_: string) => {}),
}
/**
 * `status` is kept out of the list's fields because `statuses` brings a column of its own. Each
 * part serves a test: `when` hides the place, `form: 'change'` keeps the status out of a new
 * entry, and `decidedOn` adds the title to what a decision expects.
 */
const register = defineRegister<Request>({
  id: 'request',
  noun: 'request',
  icon: FileText,
  hint: '',
  records: records as never,
  fields: [
    { key: 'title', label: 'Title', required: true },
    { key: 'days', label: 'Days', kind: 'number' },
    { key: 'starts_at', label: 'Starts', kind: 'moment' },
    {
      key: 'kind',
      label: 'Kind',
      kind: 'choice',
      initial: 'home',
      choices: [
        { value: 'home', label: 'At home' },
        { value: 'away', label: 'Away' },
      ],
    },
    {
      key: 'place',
      label: 'Place',
      required: true,
      // Away from "away" the place isn't asked for, and being required doesn't hold up the dialog
      // then.
      when: ({ kind }) => kind === 'away',
    },
    { key: 'tags', label: 'Tags', kind: 'tags' },
    { key: 'status', label: 'Status', required: true, form: 'change', list: false },
  ],
  decidedOn: ['title'],
  statuses: {
    column: 'status',
    values: {
      asked: { label: 'Asked', tone: 'warning' },
      approved: {
        label: 'Approved',
        tone: 'success',
        verb: 'Approve',
        from: ['asked'],
        stamps: { decided_at: 'now', is_settled: true, place: null },
      },
      closed: { label: 'Closed', tone: 'neutral', verb: 'Close', from: ['approved'] },
    },
  },
})

const open = () => {
  render(
    <TooltipProvider>
      <RegisterView register={register} scopeId="w1" canEdit />
      <ConfirmHost />
    </TooltipProvider>,
  )
  return userEvent.setup()
}
// `records` is shared by all tests, and "exactly once" would count calls of earlier ones. Clearing
// forgets the calls but keeps the implementations.
beforeEach(() => vi.clearAllMocks())
afterEach(cleanup)

it('adds an entry with what its kind asks for, and nothing where nothing was typed', async () => {
  const user = open()
  await user.click(screen.getByRole('button', { name: 'Add request' }))
  const dialog = within(await screen.findByRole('dialog'))
  // A new entry begins with the kind "home", for which `when` is false.
  expect(dialog.queryByLabelText(/Place/)).toBeNull()
  await user.type(dialog.getByLabelText(/Title/), ' Trade fair ')
  // A blank tag and a repeated one: of the four parts, "paid" and "abroad" remain.
  await user.type(dialog.getByLabelText(/Tags/), 'paid, , abroad,paid')
  await user.click(dialog.getByRole('button', { name: 'Add request' }))
  // The title arrives trimmed. Days and start were left empty and carry no value, and the status
  // is asked for only once an entry exists.
  expect(records.add).toHaveBeenCalledExactlyOnceWith({
    workspace_id: 'w1',
    title: 'Trade fair',
    kind: 'home',
    tags: ['paid', 'abroad'],
  })
})

it('begins with the status that nobody is asked for', async () => {
  // With `form: false` the dialog has no control for the status, yet its `initial` has to reach
  // `add`.
  const fields = [
    { key: 'title', label: 'Title' },
    { key: 'status', label: 'Status', list: false, form: false, initial: 'asked' },
  ] as const
  const tracked = defineRegister<Request>({ ...register, fields: [...fields] })
  render(
    <TooltipProvider>
      <RegisterView register={tracked} scopeId="w1" canEdit />
    </TooltipProvider>,
  )
  const user = userEvent.setup()
  await user.click(screen.getByRole('button', { name: 'Add request' }))
  const dialog = within(await screen.findByRole('dialog'))
  await user.type(dialog.getByLabelText(/Title/), 'Trip')
  await user.click(dialog.getByRole('button', { name: 'Add request' }))
  const added = { workspace_id: 'w1', title: 'Trip', status: 'asked' }
  expect(records.add).toHaveBeenCalledExactlyOnceWith(added)
})

it('writes only what was changed, and keeps the dialog with what is missing', async () => {
  const user = open()
  await user.click(screen.getByText('Conference'))
  const dialog = within(await screen.findByRole('dialog'))
  // The stored kind is "away", so the place is required here and emptying it must stop the save.
  await user.clear(dialog.getByLabelText(/Place/))
  await user.click(dialog.getByRole('button', { name: 'Save' }))
  expect(records.update).not.toHaveBeenCalled()
  // Typed into the same dialog, which shows that the refused save left it open.
  await user.type(dialog.getByLabelText(/Place/), 'Bergen')
  // Days isn't required, so emptying it is a change of its own and is written as null.
  await user.clear(dialog.getByLabelText(/Days/))
  await user.click(dialog.getByRole('button', { name: 'Save' }))
  // The start, which the dialog shows without its seconds, stays to the millisecond.
  expect(records.update).toHaveBeenCalledExactlyOnceWith({ id: 'r1', place: 'Bergen', days: null })
})

it('offers the statuses that are open from here, and stamps all that a step says', async () => {
  const user = open()
  await user.click(screen.getByRole('button', { name: 'Actions' }))
  // "Close" is open only from "approved", and this entry is still "asked".
  expect(screen.queryByRole('menuitem', { name: 'Close' })).toBeNull()
  await user.click(await screen.findByRole('menuitem', { name: 'Approve' }))
  // The three stamps cover each form used: "now" becomes the moment as text, while true and null
  // are written as they are. Only the beginning of the moment is matched, since it differs with
  // each run.
  const change = {
    id: 'r1',
    status: 'approved',
    decided_at: expect.stringMatching(/^\d{4}-/),
    is_settled: true,
    place: null,
  }
  // As long as nobody else has decided meanwhile, or made something else of what was asked for.
  const seen = { status: 'asked', title: 'Conference' }
  expect(records.update).toHaveBeenCalledExactlyOnceWith(change, seen)
})

it('finds one of thousands, and asks the database for a long list part by part', async () => {
  const people = Array.from({ length: 5000 }, (_, i) => ({ value: `p${i}`, label: `Person ${i}` }))
  const readOn = vi.fn()
  // Adds `readOn` to the ordinary list, as the paged form of the records needs it to fetch the
  // next part.
  const usePages = vi.fn(() => ({ ...records.useList(), readOn }))
  const long = defineRegister<Request>({
    ...register,
    isLong: true,
    records: { ...records, usePages } as never,
    fields: [
      { key: 'title', label: 'Title' },
      { key: 'place', label: 'Who', kind: 'choice', choices: people, required: true },
    ],
  })
  render(
    <TooltipProvider>
      <RegisterView register={long} scopeId="w1" canEdit />
    </TooltipProvider>,
  )
  const user = userEvent.setup()
  await user.click(screen.getByRole('button', { name: 'Show more' }))
  expect(readOn).toHaveBeenCalledOnce()
  // The database stores "p4711" and doesn't know the label, so the search has to be translated:
  // the text goes to the title column, and the choices whose labels match go along as values of
  // `place`.
  await user.type(screen.getByRole('searchbox'), 'Person 4711')
  // Typing goes letter by letter, so earlier calls may carry shorter texts. Waiting for the last
  // call skips those.
  await vi.waitFor(() =>
    expect(usePages).toHaveBeenLastCalledWith(
      'w1',
      expect.objectContaining({
        search: { text: 'Person 4711', columns: ['title'], values: { place: ['p4711'] } },
      }),
    ),
  )

  await user.click(screen.getByRole('button', { name: 'Add request' }))
  await user.click(within(await screen.findByRole('dialog')).getByRole('combobox', { name: /Who/ }))
  // Narrows the 5000 choices by typing, as the list is too long to look through.
  await user.keyboard('4711')
  await user.click(await screen.findByRole('option', { name: 'Person 4711' }))
  await user.click(screen.getByRole('button', { name: 'Add request' }))
  // What is stored is the choice's value and not its label. The untouched title isn't required in
  // this register, and `kind` isn't among its fields, so no "home" comes along.
  expect(records.add).toHaveBeenCalledExactlyOnceWith({ workspace_id: 'w1', place: 'p4711' })
})

it('names who has left in what was written about them, and offers them no more', async () => {
  // "away" is the kind of the stored row, so Ben, though past, is the one it names. The row's
  // place, "Oslo", matches nobody and falls to `lost`.
  const people = [
    { value: 'ann', label: 'Ann' },
    { value: 'away', label: 'Ben', isPast: true },
  ]
  const about = defineRegister<Request>({
    ...register,
    fields: [
      { key: 'title', label: 'Title' },
      { key: 'kind', label: 'About', kind: 'choice', choices: people },
      { key: 'place', label: 'By', kind: 'choice', choices: people, lost: 'Somebody who left' },
    ],
  })
  render(
    <TooltipProvider>
      <RegisterView register={about} scopeId="w1" canEdit />
    </TooltipProvider>,
  )
  const row = within(screen.getByRole('row', { name: /Conference/ }))
  expect(row.getByText('Ben')).toBeTruthy()
  expect(row.getByText('Somebody who left')).toBeTruthy()
  const user = userEvent.setup()
  await user.click(screen.getByRole('button', { name: 'Add request' }))
  const dialog = within(await screen.findByRole('dialog'))
  await user.click(dialog.getByRole('combobox', { name: /About/ }))
  // Waiting for Ann proves that the choices are open; without it, Ben would also be missing from a
  // list that hasn't appeared yet.
  await screen.findByRole('option', { name: 'Ann' })
  expect(screen.queryByRole('option', { name: 'Ben' })).toBeNull()
})
