export interface ExecutiveMetrics {
  cashIn: number
  cashOut: number
  cashMovement: number
  closingBalance: number
  income: number
  expenses: number
  profit: number
  arOutstanding: number
  apOutstanding: number
  invoiceCount: number
  invoiceTotal: number
}

export interface ExecutiveSummary {
  current: ExecutiveMetrics
  prior: ExecutiveMetrics
  isEmpty: boolean
}

type Figure = keyof ExecutiveMetrics | ((metrics: ExecutiveMetrics) => number)

const averageInvoice = ({ invoiceCount, invoiceTotal }: ExecutiveMetrics) =>
  invoiceCount > 0 ? invoiceTotal / invoiceCount : 0

/** A figure whose fall is good news says so. */
const down = true
const layout: [title: string, rows: [label: string, figure: Figure, goodWhenDown?: true][]][] = [
  [
    'Cash',
    [
      ['Cash received', 'cashIn'],
      ['Cash spent', 'cashOut', down],
      ['Cash surplus (deficit)', 'cashMovement'],
      ['Closing bank balance', 'closingBalance'],
    ],
  ],
  [
    'Profitability',
    [
      ['Income', 'income'],
      ['Expenses', 'expenses', down],
      ['Profit (loss)', 'profit'],
    ],
  ],
  [
    'Position',
    [
      ['Accounts receivable outstanding', 'arOutstanding', down],
      ['Accounts payable outstanding', 'apOutstanding', down],
      ['Invoices issued', 'invoiceCount'],
      ['Average invoice value', averageInvoice],
    ],
  ],
]

export const executiveSummarySections = ({ current, prior }: ExecutiveSummary) =>
  layout.map(([title, rows]) => ({
    title,
    rows: rows.map(([label, figure, goodWhenDown = false]) => {
      const of = (metrics: ExecutiveMetrics) =>
        typeof figure === 'function' ? figure(metrics) : metrics[figure]
      return {
        label,
        figure: typeof figure === 'string' ? figure : undefined,
        current: of(current),
        prior: of(prior),
        kind: figure === 'invoiceCount' ? ('count' as const) : ('money' as const),
        goodWhenDown,
      }
    }),
  }))
