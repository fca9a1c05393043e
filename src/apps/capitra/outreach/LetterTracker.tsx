/*
 * Lists the round's letters in a sortable table under a row of summary figures, and shows the text
 * of one letter in a dialog. Letters and the state of their query come from one hook, while the
 * columns are built from an investor lookup and a notation for figures and moments. A press on a
 * row puts that letter in local state, which is what makes the dialog appear; closing it clears
 * the state again.
 */
import { Mail } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { type Letter, letterStates, useRoundMail } from '../letters/letters.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { OutreachFigures } from './OutreachFigures.tsx'

const rowId = ({ id }: Letter) => id
const usualSort = { column: 'sent', direction: 'desc' } as const

/** Every letter of the round, and what became of it. */
export default function LetterTracker() {
  const { letters, query } = useRoundMail()
  const { investorOf } = useFundraiseState()
  const write = useNotation()
  const [read, setRead] = useState<Letter>()
  const columns = useMemo((): Column<Letter>[] => {
    // A letter whose investor isn't found goes by its address. One function both sorts and fills
    // the column, so the order follows what is read.
    const nameOf = ({ investor_id, to_email }: Letter) => investorOf(investor_id)?.name ?? to_email
    const count = (id: 'opens' | 'clicks' | 'replies', header: string) => ({
      id,
      header,
      width: 96,
      align: 'right' as const,
      sort: (one: Letter) => one[id],
      // Null means no count and is drawn as a dash, while a zero is drawn as a figure.
      cell: (one: Letter) => (one[id] === null ? '—' : write.figure(one[id])),
    })
    return [
      { id: 'to', header: 'To', width: 180, sort: nameOf, cell: nameOf },
      {
        id: 'subject',
        header: 'Subject',
        width: 280,
        sort: ({ subject }) => subject,
        cell: ({ subject }) => subject,
      },
      {
        id: 'status',
        header: 'Status',
        width: 140,
        // Replies outrank the stored status, as in the cell: a letter with 2 replies sorts as
        // Answered whatever its status says.
        sort: ({ status, replies }) => (replies ? 'Answered' : (letterStates[status]?.label ?? '')),
        cell: ({ status, replies, error }) => {
          if (replies) return <StatusBadge tone="success">Answered</StatusBadge>
          // A status without an entry in letterStates shows its raw name and has no tone; the
          // empty object keeps the destructuring from throwing.
          const { label = status, tone } = letterStates[status] ?? {}
          return (
            <span title={error ?? undefined}>
              <StatusBadge tone={tone}>{label}</StatusBadge>
            </span>
          )
        },
      },
      count('opens', 'Opens'),
      count('clicks', 'Clicks'),
      count('replies', 'Answers'),
      {
        id: 'sent',
        header: 'Written',
        width: 150,
        sort: ({ created_at: at }) => at,
        cell: ({ created_at: at }) => write.moment(at),
      },
    ]
  }, [investorOf, write])
  // Rows stay undefined until the query has data, which keeps waiting apart from a round that has
  // no letters.
  return (
    <>
      <OutreachFigures />
      <DataTable
        label="Letters"
        columns={columns}
        rows={query.data ? letters : undefined}
        query={query}
        rowId={rowId}
        defaultSort={usualSort}
        fill
        onOpen={setRead}
        empty={
          <EmptyState
            icon={Mail}
            title="No letters yet"
            description="Each letter to an investor stands here, with who opened and who answered it."
          />
        }
      />
      {read && (
        <Dialog
          open
          size="lg"
          title={read.subject}
          description={`To ${read.to_email}`}
          onOpenChange={() => setRead(undefined)}
        >
          <DialogBody>
            <p className="whitespace-pre-wrap pb-5">{read.body || 'A sample has no text.'}</p>
          </DialogBody>
        </Dialog>
      )}
    </>
  )
}
