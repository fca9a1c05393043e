/*
 * Describes the figures that a company reports by quarter, and builds a register of them for one
 * holding. The caller passes the holding's id, which goes into each added figure, and the figures
 * already there, against which a new quarter is checked.
 */
import { ChartColumn } from 'lucide-react'
import { defineRegister, type Register } from '#core/registers/register.ts'
import { localToday } from '#lib/day.ts'
import { type ReportEntry, reportEntries } from '../records/entries.ts'

/**
 * Stored in `metric_name` and compared as text, so renaming one would part it from its stored
 * figures. The panel shows them in this order.
 */
export const metrics = ['MRR', 'Burn Rate', 'Headcount']

/** The quarter before a day: companies report on what is over. */
export function quarterBefore(day: string): string {
  // May gives floor(4 / 3) = 1, so Q1 of that year; February gives 0, so Q4 of the year before.
  const [year, month] = day.split('-').map(Number) as [number, number]
  const quarter = Math.floor((month - 1) / 3)
  return quarter === 0 ? `${year - 1}-Q4` : `${year}-Q${quarter}`
}

/** What a company of the portfolio reports each quarter. */
export const reportsOf = (
  holdingId: string,
  /** Those that are there, without the one that is being changed. */
  others: readonly ReportEntry[] = [],
): Register<ReportEntry> =>
  defineRegister<ReportEntry>({
    id: 'purselo-report',
    noun: 'figure',
    icon: ChartColumn,
    hint: '',
    records: {
      ...reportEntries,
      // The id comes after the values, so it wins over any `portfolio_id` among them.
      add: (values: object) => reportEntries.add({ ...values, portfolio_id: holdingId } as never),
    },
    fields: [
      {
        key: 'metric_name',
        label: 'Figure',
        kind: 'choice',
        choices: metrics.map((value) => ({ value, label: value })),
        initial: 'MRR',
        required: true,
      },
      {
        key: 'period',
        label: 'Quarter',
        required: true,
        isKept: true,
        initial: () => quarterBefore(localToday()),
        placeholder: '2027-Q1',
        // The form is tested first, then duplicates; another metric may share the quarter.
        check: (value, { metric_name }) =>
          !/^\d{4}-Q[1-4]$/.test(value)
            ? 'As in 2027-Q1.'
            : others.some((one) => one.period === value && one.metric_name === metric_name)
              ? 'This quarter has its figure. Press it to correct it.'
              : undefined,
      },
      {
        key: 'metric_value',
        label: 'Value',
        kind: 'decimal',
        required: true,
        help: 'In dollars, or people for the headcount.',
      },
      {
        key: 'reported_at',
        label: 'Reported on',
        kind: 'day',
        initial: localToday,
      },
    ],
  })
