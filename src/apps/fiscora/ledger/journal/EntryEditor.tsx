import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { dayOf } from '#lib/day.ts'
import {
  type FormLine,
  preflightJournalPosting,
  validateJournalEntry,
} from '#lib/ledger/journal.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { findExchangeRate } from '../../currencies/exchangeRates.ts'
import { useTags } from '../../dimensions/useTags.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useLeaveGuard, useSettingsDirty } from '../../kit/leaving.ts'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { shownFailure } from '../../kit/shownFailure.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { useDirtySnapshot } from '../../kit/useDirtySnapshot.ts'
import { TemplateMenu } from '../../recurring/TemplateMenu.tsx'
import { useChartOfAccounts } from '../accounts/useChartOfAccounts.ts'
import { useActivePeriodLock } from '../periods/periodLocks.ts'
import { EntryLines, emptyLine, isBlank } from './EntryLines.tsx'
import {
  createJournalEntry,
  deleteJournalEntry,
  type JournalEntry,
  type JournalLineView,
  linesOf,
} from './entries.ts'
import { postAsking } from './postEntry.ts'

/** What a draft's line holds beside its amounts stays with it. */
const toFormLine = (line: JournalLineView): FormLine => ({
  _key: line.id,
  account_id: line.account_id,
  description: line.description,
  debit: line.debit,
  credit: line.credit,
  contact_id: line.contact_id,
  project_id: line.project_id,
  class_id: line.class_id,
  cost_center_id: line.cost_center_id,
  location_id: line.location_id,
})

/** Whoever types a pile of receipts stays on their day, until the next morning. */
let lastEntry = { typedOn: '', date: '' }
const firstDate = () => {
  const today = dayOf(new Date())
  return lastEntry.typedOn === today ? lastEntry.date : today
}

interface EntryEditorProps {
  /** A draft; without one, a new entry. */
  entry?: JournalEntry
  onClose: () => void
}

/** An entry as it is typed: account, Tab, amount, Tab, and the last line balances itself. */
export function EntryEditor({ entry, onClose }: EntryEditorProps) {
  const stored = useQuery(linesOf(entry?.id ?? null))
  if (entry && !stored.data) return null
  return <Editor entry={entry} stored={stored.data} onClose={onClose} />
}

function Editor({
  entry,
  stored,
  onClose,
}: EntryEditorProps & { stored?: readonly JournalLineView[] }) {
  const { companyId, accounts } = useChartOfAccounts()
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const canPost = useMay('accounting.post')
  const [head, setHead] = useState({
    date: entry?.date ?? firstDate(),
    description: entry?.description ?? '',
    reference: entry?.reference ?? '',
    notes: entry?.notes ?? '',
    currency: entry?.currency ?? '',
    rate: entry?.exchange_rate?.toString() ?? '',
  })
  const [lines, setLines] = useState<FormLine[]>(() =>
    stored ? stored.map(toFormLine) : [emptyLine(), emptyLine()],
  )
  // Posted again after a lost answer, it is still the same entry.
  const [id] = useState(() => entry?.id ?? crypto.randomUUID())
  /** Each save writes a draft's lines anew. */
  const known = useRef(stored?.map((line) => line.id).join())
  const [mistakes, setMistakes] = useState<string[]>([])
  const [hasNotes, setHasNotes] = useState(Boolean(entry?.notes))
  const isDirty = useDirtySnapshot({ head, lines }, entry?.id ?? 'new')
  const { setDirty } = useSettingsDirty()
  useLeaveGuard('journal-entry', isDirty)
  /** Leaves after saving, when there is nothing to ask about any more. */
  const finish = () => {
    setDirty('journal-entry', false)
    onClose()
  }
  const lock = useActivePeriodLock(head.date)
  const tags = useTags('journal')

  const currency = head.currency || formats.currency
  const isForeign = currency !== formats.currency
  const filled = lines.filter((line) => !isBlank(line))

  const set = (changes: Partial<typeof head>) => setHead((now) => ({ ...now, ...changes }))
  /** A foreign currency comes with its rate of the day, where one is known. */
  const pickCurrency = async (next: string) => {
    set({ currency: next, rate: '' })
    if (!companyId || next === formats.currency) return
    const known = await findExchangeRate(companyId, next, head.date).catch(() => null)
    if (known) {
      setHead((now) => (now.currency === next && !now.rate ? { ...now, rate: String(known) } : now))
    }
  }

  /** Whether a draft can be written over: someone else may have changed it in their window. */
  const mayReplace = async () => {
    if (!entry) return true
    const found = await queryClient.fetchQuery({ ...linesOf(entry.id), staleTime: 0 })
    if (found.map((line) => line.id).join() === known.current) return true
    return confirm({
      title: 'This draft was changed meanwhile',
      description:
        'Someone saved it in another window. Your version would take the place of theirs.',
      confirmLabel: 'Save mine',
    })
  }

  const save = async (post: boolean) => {
    const typed = validateJournalEntry(filled, currency)
    const issues =
      typed.length > 0 || !post
        ? typed
        : preflightJournalPosting({
            entry: { currency, exchange_rate: Number(head.rate) },
            lines: filled,
            accountsById: new Map(accounts.map((account) => [account.id, account])),
            companyBaseCurrency: formats.currency,
            requiredTags: tags.filter(({ isRequired }) => isRequired),
          })
    const found = issues.map(({ message }) => message)
    if (!head.description.trim()) found.unshift('Say what the entry is for.')
    setMistakes(found)
    if (found.length > 0 || !companyId) return
    const draft = {
      id,
      date: head.date,
      description: head.description.trim(),
      reference: head.reference.trim() || null,
      notes: head.notes.trim() || null,
      currency: isForeign ? currency : null,
      exchange_rate: isForeign ? Number(head.rate) : null,
      lines: filled,
      post,
    }
    try {
      if (!(await mayReplace())) return
      const saved = await postAsking(companyId, confirm, (overrides_lock) =>
        createJournalEntry(companyId, { ...draft, overrides_lock }),
      )
      if (!saved) return
      lastEntry = { typedOn: dayOf(new Date()), date: head.date }
      finish()
    } catch (error) {
      setMistakes([shownFailure(error)])
    }
  }

  const post: Command = {
    id: 'journal.post',
    label: 'Post',
    shortcut: '⌘Enter',
    available: canPost,
    run: () => save(true),
  }
  const keep: Command = {
    id: 'journal.draft',
    label: 'Save draft',
    shortcut: '⌘S',
    run: () => save(false),
  }
  const remove: Command = {
    id: 'journal.delete',
    label: 'Delete draft',
    icon: Trash2,
    run: async () => {
      const agreed = await confirm({ title: 'Delete this draft?', confirmLabel: 'Delete' })
      if (!agreed || !entry) return
      await deleteJournalEntry(entry.id)
      finish()
    },
  }
  useCommands([post, keep])

  return (
    <div className="@container flex min-h-0 flex-1 flex-col gap-4">
      <RecordHead
        title={entry ? 'Draft entry' : 'New entry'}
        back="Back to the entries"
        onBack={onClose}
      >
        {entry && <CommandButton command={remove} variant="ghost" size="sm" />}
        <TemplateMenu
          draft={{ description: head.description, lines: filled }}
          onPick={({ description, lines: kept }) => {
            if (!head.description.trim()) set({ description })
            setLines((now) => [...now.filter((line) => !isBlank(line)), ...kept])
          }}
        />
        <CommandButton command={keep} size="sm" />
        {canPost && <CommandButton command={post} size="sm" variant="default" />}
      </RecordHead>

      <div className="grid shrink-0 grid-cols-2 gap-3 @2xl:grid-cols-[9.5rem_minmax(0,1fr)_10rem_7rem]">
        <Field label="Date">
          <DatePicker value={head.date} onValueChange={(date) => date && set({ date })} />
        </Field>
        <Field label="Description">
          <Input
            autoFocus
            value={head.description}
            placeholder="What the entry is for"
            onValueChange={(description) => set({ description })}
          />
        </Field>
        <Field label="Reference" optional>
          <Input value={head.reference} onValueChange={(reference) => set({ reference })} />
        </Field>
        <Field label="Currency">
          <CurrencyPicker
            // The code says enough here.
            variant="adornment"
            value={currency}
            onChange={pickCurrency}
            className="h-8 w-full border border-input bg-field font-normal"
          />
        </Field>
        {isForeign && (
          <p className="col-span-3 self-end pb-1.5 text-right text-muted-foreground">
            The books keep these amounts in {formats.currency}, at this rate:
          </p>
        )}
        {isForeign && (
          <Field label={`${currency} for one ${formats.currency}`}>
            <NumericInput
              value={head.rate}
              step="0.0001"
              noFormat
              onChange={(rate) => set({ rate })}
            />
          </Field>
        )}
      </div>

      {lock.isLocked && (
        <Notice tone="warning">
          The books are closed through {formats.day(lock.lock!.lock_through_date)}
          {lock.reason ? ` (${lock.reason})` : ''}.
        </Notice>
      )}
      {mistakes.length > 0 && (
        <Notice tone="destructive">
          {mistakes.map((mistake) => (
            <p key={mistake}>{mistake}</p>
          ))}
        </Notice>
      )}

      <EntryLines lines={lines} setLines={setLines} currency={currency} />

      {hasNotes ? (
        <Field label="Notes" optional className="shrink-0">
          <Textarea value={head.notes} onChange={({ target }) => set({ notes: target.value })} />
        </Field>
      ) : (
        <Button
          variant="ghost"
          size="sm"
          className="shrink-0 self-start"
          onClick={() => setHasNotes(true)}
        >
          <Plus aria-hidden /> Add notes
        </Button>
      )}
    </div>
  )
}
