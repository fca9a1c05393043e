import { utcToday } from '../../day.ts'
import { exactSum, sum, toNumber } from '../../number.ts'
import { isObject, readFilled, readList, readObject, readText } from '../../read.ts'
import { type AccountMove, statementOf } from '../statement.ts'
import { languageOf, lookOf, paperFormats, partiesOf } from './buildTradePaper.ts'
import { statementTexts } from './statementTexts.ts'
import type { TradePaper } from './TradePaper.ts'

/** Records made elsewhere may call the same ages otherwise. */
const ages = {
  ageing_current: ['current'],
  ageing_1_30: ['30', 'd1_30'],
  ageing_31_60: ['60', 'd31_60'],
  ageing_61_90: ['90', 'd61_90'],
  ageing_90_plus: ['120plus', 'd90_plus'],
} as const

export const readStatementSource = (answer: unknown) => {
  const from = readObject(answer)
  return {
    statement: readObject(from.statement),
    company: readObject(from.company),
    contact: isObject(from.contact) ? from.contact : null,
    moves: readList(from.moves) as unknown as AccountMove[],
    credit: toNumber(from.credit),
  }
}

/** Writes out a customer's statement, as the database function `ledgra_statement` answers it. */
export function buildStatementPaper(
  source: ReturnType<typeof readStatementSource>,
  logo?: Uint8Array | string,
): TradePaper {
  const { statement, company, moves, credit } = source
  const language = languageOf(source)
  const t = statementTexts[language]
  const { money: write, day } = paperFormats(company.settings, language)
  const currency = readText(statement.currency, '') || readText(company.base_currency, 'USD')
  const money = (amount: unknown) => write(amount, currency)
  const { company: from, party } = partiesOf(source, t.statement_for)
  const { forward, rows } = statementOf(moves, currency, {
    before: toNumber(statement.balance_forward),
  })
  const closing = toNumber(statement.closing_balance)
  const aging = readObject(statement.aging)
  const owed = Object.entries(ages).map(([text, keys]): [string, number] => [
    t[text as keyof typeof ages],
    toNumber(keys.map((key) => aging[key]).find((amount) => amount !== undefined)),
  ])
  return {
    language,
    design: lookOf(company.settings, 'statement'),
    title: t.doc_kind,
    number: readText(statement.statement_number, ''),
    company: { ...from, ...(logo && { logo }) },
    ...(party && { party }),
    facts: [
      [t.period_start, day(statement.period_start)],
      [t.period_end, day(statement.period_end)],
      [t.currency, currency],
    ],
    columns: [
      { title: t.col_date },
      { title: t.col_type },
      { title: t.col_reference },
      { title: t.col_debit, isFigure: true },
      { title: t.col_credit, isFigure: true },
      { title: t.col_balance, isFigure: true },
    ],
    rows: [
      [day(statement.period_start), t.opening_balance, '', '', '', money(forward)],
      ...rows.map((row) => [
        day(row.date),
        t[`type_${row.what}` as 'type_invoice'] ?? row.what,
        row.number,
        row.amount > 0 ? money(row.amount) : '',
        row.amount < 0 ? money(-row.amount) : '',
        money(row.balance),
      ]),
    ],
    sums: [
      { label: t.opening_balance, value: money(statement.balance_forward) },
      { label: t.total_invoiced, value: money(statement.total_invoiced) },
      { label: t.total_paid, value: money(statement.total_paid) },
      { label: t.closing_balance, value: money(closing), isMain: credit === 0 },
      ...(credit > 0
        ? [
            { label: t.open_credit, value: money(-credit) },
            {
              label: t.to_pay,
              value: money(Math.max(exactSum([closing, -credit]), 0)),
              isMain: true,
            },
          ]
        : []),
    ],
    ...(sum(owed.map(([, amount]) => amount)) > 0 && {
      strip: {
        title: t.ageing,
        cells: owed.map(([label, amount]): [string, string] => [label, money(amount)]),
      },
    }),
    texts: [
      ...(readFilled(statement.message)
        ? [{ title: t.notes, text: String(statement.message) }]
        : []),
      { title: '', text: t.disclaimer },
    ],
    signatures: [],
    footer: `${t.generated} ${day(utcToday())}`,
  }
}
