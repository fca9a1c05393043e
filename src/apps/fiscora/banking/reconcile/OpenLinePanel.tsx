import { useQuery } from '@tanstack/react-query'
import { ArrowLeftRight, Ban, Link2, PencilLine } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, runCommand, useCommands } from '#core/ui/commands.ts'
import { writeShortDay } from '#core/ui/notation.ts'
import type { MatchSuggestion } from '#lib/banking/reconcile/scoreBankMatch.ts'
import { transferTier } from '#lib/banking/reconcile/transferMatch.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { bankAccounts } from '../../trade/choices.ts'
import { tellFailure } from '../tellFailure.ts'
import { excludeTransaction } from '../transactions/bankTransactions.ts'
import { CreateEntryForm } from './CreateEntryForm.tsx'
import { LineFacts } from './MatchLineRow.tsx'
import { matchAsTransfer, matchLine, transferSuggestions } from './matchLines.ts'
import { type Posting, type StatementLine, showSettled } from './reconciliationDesk.ts'

interface OpenLinePanelProps {
  line: StatementLine
  /** The postings that it may be, the likeliest first. */
  candidates: readonly { posting: Posting; match: MatchSuggestion }[]
  /** Postings for the same document that come to something else. */
  similar: readonly Posting[]
  money: (amount: number) => string
  /** The line is settled: the next one takes its place. */
  onSettled: () => void
}

/** Everything that a line of the bank may turn out to be, each one press away. */
export function OpenLinePanel({ line, candidates, similar, money, onSettled }: OpenLinePanelProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const [canEdit, canPost] = [useMay('banking.edit'), useMay('banking.post')]
  const currency = bankAccounts
    .useList(companyId)
    .rows.find(({ id }) => id === line.bank_account_id)?.currency
  const transfers = useQuery(transferSuggestions(companyId, line, currency))
  const [pickedId, setPickedId] = useState(candidates[0]?.posting.id)
  const [wantsEntry, setWantsEntry] = useState(false)
  const [matching, setMatching] = useState<string>()
  // Someone else may have taken the one that was picked.
  const picked = candidates.find(({ posting }) => posting.id === pickedId) ?? candidates[0]
  const hasTransfers = (transfers.data?.length ?? 0) > 0
  const isAlone = candidates.length === 0 && !transfers.isLoading && !hasTransfers
  const showsForm = canPost && (wantsEntry || isAlone)

  const settle = async (work: () => Promise<unknown>) => {
    try {
      await work()
      onSettled()
    } catch (error) {
      tellFailure(error)
    }
  }
  const match: Command = {
    id: 'reconcile.match',
    label: 'Match',
    icon: Link2,
    shortcut: 'm',
    available: canEdit && picked !== undefined,
    run: () => settle(() => matchLine(line, picked!.posting.id)),
  }
  const create: Command = {
    id: 'reconcile.create',
    label: 'Create entry',
    icon: PencilLine,
    shortcut: 'e',
    available: canPost,
    run: () => {
      setWantsEntry(true)
      requestAnimationFrame(() =>
        document.querySelector<HTMLElement>('form[aria-label="Create entry"] input')?.focus(),
      )
    },
  }
  const exclude: Command = {
    id: 'reconcile.exclude',
    label: 'Leave out',
    icon: Ban,
    shortcut: 'x',
    available: canEdit,
    run: () =>
      settle(async () => {
        await excludeTransaction(line)
        showSettled(line.id, 'excluded')
      }),
  }
  useCommands([match, create, exclude])

  const movePick = (event: KeyboardEvent) => {
    if (event.key === 'Enter') {
      event.preventDefault()
      void runCommand(match)
      return
    }
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step) return
    event.preventDefault()
    const at = candidates.findIndex(({ posting }) => posting === picked?.posting) + step
    const next = candidates[Math.min(Math.max(at, 0), candidates.length - 1)]
    setPickedId(next?.posting.id)
    const row = event.currentTarget.querySelector<HTMLElement>(`[data-id="${next?.posting.id}"]`)
    row?.focus()
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex items-center gap-3 border-b bg-muted/50 px-4 py-2.5">
        <LineFacts line={line} money={money} />
      </div>
      <div className="flex items-center gap-2 border-b px-4 py-1.5">
        <CommandButton
          command={exclude}
          variant="ghost"
          size={showsForm ? 'sm' : 'icon-sm'}
          className="-ml-2 mr-auto"
        />
        {!showsForm && <CommandButton command={create} size="sm" variant="outline" />}
        {candidates.length > 0 && <CommandButton command={match} size="sm" variant="default" />}
      </div>
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-4">
        {candidates.length > 0 && (
          <section aria-label="In the books" className="flex flex-col gap-1.5">
            <h3 className="font-medium text-muted-foreground text-xs">In the books</h3>
            <div
              role="radiogroup"
              aria-label="Candidates"
              data-candidates
              className="overflow-hidden rounded-md border"
              onKeyDown={movePick}
            >
              {candidates.slice(0, 20).map(({ posting, match: { reasons, score } }, i) => {
                const isPicked = posting === picked?.posting
                return (
                  // biome-ignore lint/a11y/useSemanticElements: a row of facts is more than a radio button shows.
                  <button
                    key={posting.id}
                    type="button"
                    role="radio"
                    aria-checked={isPicked}
                    data-id={posting.id}
                    tabIndex={isPicked ? 0 : -1}
                    onClick={() => setPickedId(posting.id)}
                    onDoubleClick={() => runCommand(match)}
                    className={cn(
                      'flex w-full items-center gap-3 border-b px-3 py-2 text-left outline-none last:border-b-0 hover:bg-muted focus-visible:shadow-[inset_2px_0_0_var(--color-ring)]',
                      isPicked && 'bg-primary-tint hover:bg-primary-tint',
                    )}
                  >
                    <span className="flex min-w-0 flex-1 flex-col gap-1">
                      <span className="flex items-center gap-3">
                        <LineFacts line={posting} money={money} />
                      </span>
                      <span className="flex items-center gap-1.5 text-xs">
                        {isPicked ? (
                          <Badge tone="primary">picked</Badge>
                        ) : (
                          i === 0 && <Badge>suggested</Badge>
                        )}
                        <span className="min-w-0 text-muted-foreground">
                          {Math.round(score * 100)}% · {reasons.join(' · ')}
                          {posting.amount !== line.amount &&
                            ` · ${money(Math.abs(posting.amount - line.amount))} to rounding`}
                        </span>
                      </span>
                    </span>
                  </button>
                )
              })}
            </div>
          </section>
        )}
        {hasTransfers && (
          <section aria-label="Transfers" className="flex flex-col gap-1.5">
            <h3 className="font-medium text-muted-foreground text-xs">Between your own accounts</h3>
            <ul className="divide-y rounded-md border">
              {transfers.data!.slice(0, 5).map(({ counterpart, match: { score, ...match } }) => (
                <li
                  key={counterpart.id}
                  className="flex flex-wrap items-center gap-x-3 gap-y-1.5 px-3 py-2"
                >
                  <span className="min-w-0 flex-1">
                    <span className="flex items-center gap-2">
                      <span className="truncate font-medium">
                        {counterpart.bank_account_name ?? 'Other account'}
                      </span>
                      <span title={match.reasons.join(' · ')}>
                        <Badge tone="primary">
                          {transferTier(score)} · {Math.round(score * 100)}%
                        </Badge>
                      </span>
                    </span>
                    <span className="block truncate text-muted-foreground text-xs">
                      {[
                        writeShortDay(counterpart.date),
                        counterpart.reference && `#${counterpart.reference}`,
                        match.dayDelta > 0 && `±${match.dayDelta}d`,
                        counterpart.description,
                      ]
                        .filter(Boolean)
                        .join(' · ')}
                    </span>
                  </span>
                  <span className="tabular-nums">
                    {counterpart.txn_type === 'credit' ? '+' : '−'}
                    {formats.money(Number(counterpart.amount), counterpart.currency)}
                  </span>
                  {canPost && (
                    <Button
                      size="sm"
                      variant="outline"
                      busy={matching === counterpart.id}
                      disabled={matching !== undefined}
                      onClick={async () => {
                        setMatching(counterpart.id)
                        await settle(() => matchAsTransfer(companyId, line, counterpart))
                        setMatching(undefined)
                      }}
                    >
                      <ArrowLeftRight aria-hidden /> Match as transfer
                    </Button>
                  )}
                </li>
              ))}
            </ul>
          </section>
        )}
        {similar.length > 0 && (
          <section aria-label="With another amount" className="flex flex-col gap-1.5">
            <h3 className="font-medium text-muted-foreground text-xs">
              In the books for the same document, with another amount
            </h3>
            <ul className="divide-y rounded-md border">
              {similar.slice(0, 5).map((posting) => (
                <li key={posting.id} className="flex items-center gap-3 px-3 py-2">
                  <LineFacts line={posting} money={money} />
                </li>
              ))}
            </ul>
            <p className="text-muted-foreground text-xs">
              Take the payment back and record it anew with what the bank says, or it counts twice.
            </p>
          </section>
        )}
        {isAlone && !showsForm && (
          <p className="text-muted-foreground">Nothing in the books fits this amount.</p>
        )}
        {showsForm && (
          <CreateEntryForm
            line={line}
            onDone={onSettled}
            {...(!isAlone && { onClose: () => setWantsEntry(false) })}
          />
        )}
      </div>
    </div>
  )
}
