import { useQuery } from '@tanstack/react-query'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { documentStats } from './documents.ts'
import { summarizeDocuments } from './summarizeDocuments.ts'

/** What is still to be paid, above the list of invoices or bills. */
export function OwedFigures({ kind }: { kind: 'invoice' | 'bill' }) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const query = useQuery(documentStats(kind, companyId))

  /** The company's own currency in front, unless all is owed in others; the rest below it. */
  const owed = (label: string, amounts: Map<string, number>, count: number) => {
    const [foreign = formats.currency] = amounts.keys()
    const first = amounts.get(formats.currency) ? formats.currency : foreign
    const others = [...amounts].filter(([currency]) => currency !== first)
    return (
      <Figure
        label={label}
        value={formats.money(amounts.get(first) ?? 0, first)}
        exact={[...amounts].map(([currency, amount]) => formats.money(amount, currency)).join(', ')}
        detail={[
          ...others.map(([currency, amount]) => formats.money(amount, currency)),
          plural(count, kind),
        ].join(' · ')}
      />
    )
  }
  return (
    <QueryView
      query={query}
      loading={<LoadingFigures count={4} />}
      failure="The totals could not be loaded."
    >
      {(documents) => {
        const stats = summarizeDocuments(documents)
        return (
          <FigureRow>
            {owed('Outstanding', stats.outstandingByCurrency, stats.unpaid)}
            {owed('Overdue', stats.overdueByCurrency, stats.overdue)}
            <Figure
              label="Drafts"
              value={stats.draft}
              detail={kind === 'invoice' ? 'Not sent yet' : 'Not posted yet'}
            />
            <Figure label="Paid" value={stats.paid} detail="In full" />
          </FigureRow>
        )
      }}
    </QueryView>
  )
}
