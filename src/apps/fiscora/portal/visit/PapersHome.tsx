import { ChevronRight } from 'lucide-react'
import { Link, useSearchParams } from 'react-router'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeDay } from '#core/ui/dayText.ts'
import { localToday } from '#lib/day.ts'
import { roundTo } from '#lib/number.ts'
import {
  moneyOf,
  type PaperKind,
  type PortalAnswer,
  paperNames,
  standingOf,
} from './portalAnswer.ts'
import { Statement } from './Statement.tsx'

const kindsOf: Record<string, PaperKind[]> = {
  client: ['invoice', 'estimate'],
  vendor: ['bill', 'purchase_order'],
}

/** What is owed, and the lists of papers. The address says which list is open, so that "back" leads there. */
export function PapersHome({ answer }: { answer: PortalAnswer }) {
  const [query] = useSearchParams()
  const kinds = kindsOf[answer.portal_type] ?? []
  const shown = query.get('list') ?? kinds[0]
  const tabs = [
    ...kinds.map((kind) => ({ key: kind as string, label: paperNames[kind].many })),
    { key: 'statement', label: 'Statement' },
  ]
  return (
    <>
      {answer.message && (
        <p className="whitespace-pre-line text-pretty text-base">{answer.message}</p>
      )}
      <Owed answer={answer} />
      <nav aria-label="Papers" className="flex gap-1">
        {tabs.map(({ key, label }) => (
          <Link
            key={key}
            replace
            to={`?list=${key}`}
            aria-current={key === shown ? 'page' : undefined}
            className={cn(
              'flex h-11 items-center rounded-xl px-4 font-medium text-base',
              key === shown ? 'bg-card shadow-raised' : 'text-muted-foreground',
            )}
          >
            {label}
          </Link>
        ))}
      </nav>
      {shown === 'statement' ? (
        <Statement answer={answer} />
      ) : (
        <PaperList answer={answer} kind={shown as PaperKind} />
      )}
    </>
  )
}

function Owed({ answer }: { answer: PortalAnswer }) {
  const money = moneyOf(answer.company)
  const today = localToday()
  const open = new Map<string, number>()
  const late = new Map<string, number>()
  for (const { currency, open: amount, due } of answer.documents) {
    if (amount <= 0) continue
    open.set(currency, roundTo((open.get(currency) ?? 0) + amount, 3))
    if (due && due < today) late.set(currency, roundTo((late.get(currency) ?? 0) + amount, 3))
  }
  const amounts = (of: Map<string, number>) =>
    [...of].map(([currency, amount]) => money(amount, currency)).join(' + ')
  const isCustomer = answer.portal_type === 'client'
  return (
    <section className="rounded-2xl border bg-card p-5">
      <h1 className="text-base text-muted-foreground">
        {isCustomer ? 'You still have to pay' : 'You are still to be paid'}
      </h1>
      <p className="mt-1 font-semibold text-3xl tabular-nums tracking-tight">
        {open.size > 0 ? amounts(open) : money(0, answer.company.currency)}
      </p>
      {late.size > 0 && (
        <p className={cn('mt-1 text-base', isCustomer && 'text-destructive')}>
          {amounts(late)} of it is overdue
        </p>
      )}
    </section>
  )
}

function PaperList({ answer, kind }: { answer: PortalAnswer; kind: PaperKind }) {
  const money = moneyOf(answer.company)
  const today = localToday()
  const papers = answer.documents.filter((document) => document.kind === kind)
  if (papers.length === 0) {
    return (
      <p className="py-10 text-center text-base text-muted-foreground">
        No {(paperNames[kind]?.many ?? 'papers').toLowerCase()} yet
      </p>
    )
  }
  return (
    <ul className="divide-y overflow-hidden rounded-2xl border bg-card">
      {papers.map((paper) => {
        const { label, tone } = standingOf(paper, today)
        return (
          <li key={paper.id}>
            <Link
              to={`?list=${kind}&paper=${kind}:${paper.id}`}
              className="flex min-h-16 items-center gap-3 px-4 py-3 active:bg-muted"
            >
              <span className="min-w-0 flex-1">
                <span className="block truncate font-medium text-base">{paper.number}</span>
                <span className="block text-muted-foreground">{writeDay(paper.date)}</span>
              </span>
              <span className="flex flex-col items-end gap-1">
                <span className="font-medium text-base tabular-nums">
                  {money(paper.total, paper.currency)}
                </span>
                <Badge tone={tone}>{label}</Badge>
              </span>
              <ChevronRight aria-hidden className="size-5 shrink-0 text-muted-foreground" />
            </Link>
          </li>
        )
      })}
    </ul>
  )
}
