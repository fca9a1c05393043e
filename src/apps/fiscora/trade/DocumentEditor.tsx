import { Plus } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { LookUpContext, useAfterLookUp } from '#core/ui/lookUp.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { goToUnreadField } from '#core/ui/unreadField.ts'
import { addDays, type Day, dayOf } from '#lib/day.ts'
import type { ValidationIssue } from '#lib/ledger/issue.ts'
import { numberText, typedNumber } from '#lib/number.ts'
import { useCompanyRate } from '../currencies/useCompanyRate.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { financeToast } from '../kit/financeToast.ts'
import { useLeaveGuard, useSettingsDirty } from '../kit/leaving.ts'
import { RecordHead } from '../kit/RecordHead.tsx'
import { shownFailure } from '../kit/shownFailure.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { useDirtySnapshot } from '../kit/useDirtySnapshot.ts'
import { CreditWarning } from '../sales/contacts/CreditWarning.tsx'
import { ContactPicker, type FinanceContact } from './ContactPicker.tsx'
import {
  type DocumentKind,
  type DocumentLine,
  type DocumentRow,
  documentKinds,
  documentOf,
  type LineToSave,
  saveDocument,
  type WholeDocument,
  writtenParts,
} from './documents.ts'
import { emptyLine, linesToSave, toEditorLine, withEmptyLine } from './editorLines.ts'
import { LineEditor } from './LineEditor.tsx'
import { ProjectOfLines } from './ProjectOfLines.tsx'

/** What the head of every document holds while it is typed. */
export interface DocumentHead {
  contact_id: string | null
  currency: string
  rate: string
  first: Day
  second: Day | null
  notes: string
  terms: string
}

interface FilledIn<K extends DocumentKind> {
  head: Partial<DocumentHead>
  /** Days to pay, for a contact who wasn't chosen yet. */
  term: number
  lines: readonly DocumentLine<K>[]
}

interface DocumentEditorProps<K extends DocumentKind> {
  kind: K
  /** "New invoice", or the number of a draft. */
  title: string
  side: 'sales' | 'purchases'
  /** A draft; without one, a new document. */
  stored?: WholeDocument<K>
  /** What another document puts into this one. Whatever else was typed stays. */
  filled?: FilledIn<K>
  /** Its second day, such as the due date, and how many days after the first it usually is. */
  second?: { column: string; label: string; days: number; optional?: boolean }
  /** Fields of this kind alone, below the common ones, and what they hold. They may follow the typed lines. */
  more?: ReactNode | ((lines: readonly LineToSave[]) => ReactNode)
  moreValues?: Partial<DocumentRow<K>>
  /** Goes above the typed notes as they are saved, line by line. */
  notesAbove?: readonly string[]
  showAccounts?: boolean
  /** Gets the status to which the document goes on; none for a draft. */
  validate: (
    document: Partial<DocumentRow<K>> & { lines: LineToSave[] },
    status?: string,
  ) => ValidationIssue[]
  /** Beside "Save draft": saves the document and takes it to a status, or on from there by `after`. */
  finish?: {
    label: string
    status?: string
    after?: (saved: DocumentRow<K>) => Promise<DocumentRow<K>>
    available?: boolean
  }
  /** Further buttons for a draft. Those that show or send it get it saved as it is typed. */
  commands?: readonly (Command & { needsSaved?: boolean })[]
  /** Gets the saved document, and whether it was more than kept as a draft; nothing when it was left. */
  onClose: (saved?: DocumentRow<K>, isFinished?: boolean) => void
}

/** A document with lines as it is typed. ⌘S keeps the draft, ⌘Enter finishes it. */
export function DocumentEditor<K extends DocumentKind>({
  kind,
  title,
  side,
  stored,
  filled,
  second,
  more,
  moreValues,
  notesAbove = [],
  showAccounts,
  validate,
  finish,
  commands = [],
  onClose,
}: DocumentEditorProps<K>) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const old = stored?.document as
    | (Record<string, string | null> & { exchange_rate?: unknown })
    | undefined
  const firstColumn = documentKinds[kind].date
  const [head, setHead] = useState<DocumentHead>(() => {
    const first = old?.[firstColumn] ?? dayOf(new Date())
    return {
      contact_id: old?.contact_id ?? null,
      currency: old?.currency ?? formats.currency,
      rate: numberText(stored?.document.exchange_rate),
      first,
      second: old
        ? (old[second?.column ?? ''] ?? null)
        : !second || second.optional
          ? null
          : addDays(first, second.days),
      notes: old?.notes ?? '',
      terms: old?.terms ?? '',
    }
  })
  const [lines, setLines] = useState(() =>
    stored ? withEmptyLine(stored.lines.map(toEditorLine)) : [emptyLine()],
  )
  const [term, setTerm] = useState(second?.days ?? 0)
  const [taken, setTaken] = useState(filled)
  if (filled && filled !== taken) {
    setTaken(filled)
    setLines(withEmptyLine(filled.lines.map(toEditorLine)))
    setTerm(filled.term)
    setHead((now) => ({
      ...now,
      ...filled.head,
      ...(second?.column === 'due_date' &&
        filled.head.contact_id !== now.contact_id && { second: addDays(now.first, filled.term) }),
    }))
  }
  const [mistakes, setMistakes] = useState<string[]>([])
  const [saves, setSaves] = useState(0)
  const confirm = useConfirm()
  /** The draft as this window knows it. */
  const known = useRef(stored && writtenParts(stored))
  const page = useRef<HTMLDivElement>(null)
  const [hasNotes, setHasNotes] = useState(Boolean(old?.notes || old?.terms))
  // The empty line that waits below is no edit.
  const isDirty = useDirtySnapshot(
    { head, moreValues, notesAbove, lines: linesToSave(lines).map(({ id, ...line }) => line) },
    `${old?.id ?? 'new'} ${saves}`,
  )
  const { setDirty } = useSettingsDirty()
  const guard = `document-${kind}`
  useLeaveGuard(guard, isDirty)

  const isForeign = head.currency !== formats.currency
  // The rate of the document's day counts until another is typed.
  const companyRate = useCompanyRate(head.currency, head.first)
  const rate = isForeign ? (typedNumber(head.rate) ?? companyRate) : 1
  const set = (changes: Partial<DocumentHead>) =>
    setHead((now) => ({
      ...now,
      // A rate is that of its currency alone.
      ...(changes.currency && changes.currency !== now.currency && { rate: '' }),
      ...changes,
    }))
  const pickContact = (contact: FinanceContact | null) => {
    const days = contact?.payment_terms ?? second?.days ?? 0
    setTerm(days)
    set({
      contact_id: contact?.id ?? null,
      ...(contact?.currency && { currency: contact.currency }),
      ...(contact && second?.column === 'due_date' && { second: addDays(head.first, days) }),
    })
  }

  const readStored = async () =>
    old?.id
      ? await queryClient.fetchQuery({ ...documentOf(kind, old.id), staleTime: 0 })
      : undefined
  /** Whether a draft can be written over: someone else may have changed it in their window. */
  const mayReplace = async () => {
    const found = await readStored()
    if (!found || writtenParts(found) === known.current) return true
    return confirm({
      title: `${title} was changed meanwhile`,
      description:
        'Someone saved it in another window. Your version would take the place of theirs.',
      confirmLabel: 'Save mine',
    })
  }

  /** A mistyped rate books another amount, and nothing else would show it. */
  const askAboutRate = async (typed: number | null) => {
    if (!typed || !companyRate || Math.abs(Math.log(typed / companyRate)) < 0.2) return true
    return confirm({
      title: `Is one ${formats.currency} really ${formats.figure(typed)} ${head.currency}?`,
      description: `The company’s rate for this day is ${formats.figure(companyRate)}.`,
      confirmLabel: 'Yes, it is',
    })
  }

  const store = async (status?: string): Promise<DocumentRow<K> | undefined> => {
    if (goToUnreadField(page.current)) return undefined
    const kept = linesToSave(lines)
    const document = {
      ...(old?.id && { id: old.id }),
      contact_id: head.contact_id,
      currency: head.currency,
      exchange_rate: isForeign ? (rate ?? null) : null,
      [firstColumn]: head.first,
      ...(second && { [second.column]: head.second }),
      notes: [...notesAbove, head.notes.trim()].filter(Boolean).join('\n') || null,
      terms: head.terms.trim() || null,
      ...moreValues,
    } as unknown as Partial<DocumentRow<K>>
    const found = validate({ ...document, lines: kept }, status).map(({ message }) => message)
    const hasUnpriced = lines.some(({ listed, unit_price }) => listed && !unit_price)
    if (isForeign && !rate && (status || hasUnpriced)) {
      found.push(`Enter how much ${head.currency} one ${formats.currency} is.`)
    }
    setMistakes(found)
    if (found.length > 0 || !companyId) return undefined
    try {
      if (status && isForeign && !(await askAboutRate(typedNumber(head.rate)))) return undefined
      if (!(await mayReplace())) return undefined
      return await saveDocument(companyId, kind, document, kept, { ...(status && { status }) })
    } catch (error) {
      setMistakes([shownFailure(error)])
      return undefined
    }
  }
  const [lookUps, storeFound] = useAfterLookUp(store)
  /** With the contact who was typed a moment ago. */
  const storeTyped = (status?: string) =>
    storeFound(status).catch((error) => void setMistakes([shownFailure(error)]))
  const save = async (next?: typeof finish) => {
    const saved = await storeTyped(next?.status)
    if (!saved) return
    financeToast[old?.id ? 'updated' : 'created'](documentKinds[kind].label)
    // There is nothing to ask about any more.
    setDirty(guard, false)
    setSaves((count) => count + 1)
    onClose(next?.after ? await next.after(saved) : saved, next !== undefined)
  }
  const runSaved = async (command: Command) => {
    if (isDirty) {
      if (!(await storeTyped())) return
      setSaves((count) => count + 1)
      const saved = await readStored()
      known.current = saved ? writtenParts(saved) : undefined
    }
    await command.run()
  }
  const keep: Command = {
    id: `${kind}.draft`,
    label: 'Save draft',
    shortcut: '⌘S',
    run: () => save(),
  }
  const complete: Command | undefined = finish && {
    id: `${kind}.finish`,
    label: finish.label,
    shortcut: '⌘Enter',
    available: finish.available ?? true,
    run: () => save(finish),
  }
  useCommands(complete ? [keep, complete] : [keep])

  return (
    <div ref={page} className="@container flex min-h-0 flex-1 flex-col gap-4">
      <RecordHead title={title} onBack={() => onClose()}>
        {commands.map(({ needsSaved, ...command }) => (
          <CommandButton
            key={command.id}
            command={needsSaved ? { ...command, run: () => runSaved(command) } : command}
            variant="ghost"
            size="sm"
          />
        ))}
        <CommandButton command={keep} size="sm" />
        {complete && <CommandButton command={complete} size="sm" variant="default" />}
      </RecordHead>

      <div className="grid shrink-0 grid-cols-2 gap-3 @2xl:grid-cols-[minmax(8rem,1fr)_9.5rem_9.5rem_7rem]">
        <Field label={side === 'sales' ? 'Customer' : 'Vendor'}>
          <LookUpContext value={lookUps}>
            <ContactPicker
              kind={side === 'sales' ? 'customer' : 'vendor'}
              value={head.contact_id}
              onValueChange={pickContact}
              autoFocus={!stored}
            />
          </LookUpContext>
        </Field>
        <Field label={firstColumn === 'order_date' ? 'Order date' : 'Issue date'}>
          <DatePicker
            value={head.first}
            onValueChange={(first) =>
              first &&
              set({
                first,
                // Nobody chose the rate of the day before: the new day has its own.
                ...(typedNumber(head.rate) === companyRate && { rate: '' }),
                ...(second && !second.optional && { second: addDays(first, term) }),
              })
            }
          />
        </Field>
        {second && (
          <Field label={second.label} optional={second.optional}>
            <DatePicker value={head.second} onValueChange={(day) => set({ second: day })} />
          </Field>
        )}
        <Field label="Currency">
          <CurrencyPicker
            // The code says enough here.
            variant="adornment"
            value={head.currency}
            onChange={(currency) => set({ currency })}
            className="h-8 w-full border border-input bg-field font-normal"
          />
        </Field>
        {isForeign && (
          <Field
            label={`${head.currency} for one ${formats.currency}`}
            className="@2xl:col-start-4"
          >
            <NumericInput
              value={head.rate}
              placeholder={numberText(companyRate)}
              step="0.0001"
              noFormat
              onChange={(rate) => set({ rate })}
            />
          </Field>
        )}
        {(kind === 'invoice' || kind === 'bill') && (
          <ProjectOfLines lines={lines} onChange={setLines} />
        )}
        {typeof more === 'function' ? more(linesToSave(lines)) : more}
      </div>

      {side === 'sales' && head.contact_id && <CreditWarning contactId={head.contact_id} />}
      {mistakes.length > 0 && (
        <Notice tone="destructive">
          {mistakes.map((mistake) => (
            <p key={mistake}>{mistake}</p>
          ))}
        </Notice>
      )}

      <LineEditor
        lines={lines}
        onChange={setLines}
        currency={head.currency}
        rate={rate}
        side={side}
        contactId={head.contact_id}
        showAccounts={showAccounts}
      />

      {hasNotes ? (
        <div className="grid shrink-0 grid-cols-2 gap-3">
          <Field label="Notes" optional>
            <Textarea value={head.notes} onChange={({ target }) => set({ notes: target.value })} />
          </Field>
          <Field label="Terms" optional>
            <Textarea value={head.terms} onChange={({ target }) => set({ terms: target.value })} />
          </Field>
        </div>
      ) : (
        <Button
          variant="ghost"
          size="sm"
          className="shrink-0 self-start"
          onClick={() => setHasNotes(true)}
        >
          <Plus aria-hidden /> Add notes or terms
        </Button>
      )}
    </div>
  )
}
