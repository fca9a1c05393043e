/*
 * Lays out a fundraising report as a list of headings, a paragraph and tables, for something else
 * to draw. Investors are first split into those with money in the round and those still in talks,
 * and two small helpers then build the tables and sections. Sums for the round are taken from the
 * round itself and not added up from the rows. Activities are cut from the front of the list and
 * not sorted, so the caller has to pass them with the newest first.
 */
import { percentOfWhole } from '#lib/number.ts'
import type { Block, Paper } from '#lib/papers/paper.ts'
import {
  type FundraiseActivity,
  type FundraiseInvestor,
  type FundraiseRound,
  fundraiseStages,
  investorTypeLabel,
  stageIndex,
  stageLabel,
} from './records.ts'

/**
 * The caller brings the formatting, so the report needs to know neither currency nor locale.
 */
interface Writers {
  /** An amount in the round's currency. */
  money: (amount: number) => string
  day: (day: string) => string
}

/** Of what happened, the newest. */
const mostActivities = 20

/** The round as a founder reports it: where the money stands, who is in, who is being talked to, and what happened lately. */
export function reportPaper(
  round: FundraiseRound,
  investors: readonly FundraiseInvestor[],
  activities: readonly FundraiseActivity[],
  { money, day }: Writers,
): Paper {
  const { targetAmount, committedAmount, raisedAmount, startDate, targetCloseDate } = round
  // Whoever passed is left out of the talks and of the pipeline counts, but not of the two lists
  // built from all investors below.
  const open = investors.filter(({ passedOn }) => !passedOn)
  // Includes those who passed, so that an older activity with them still shows a name.
  const named = new Map(investors.map((investor) => [investor.id, investor]))
  const labelOf = ({ name, firm }: FundraiseInvestor) => (firm ? `${name}, ${firm}` : name)
  // An amount decides here and not the stage. Somebody at committed without any amount is
  // therefore listed under the talks, and somebody who passed after wiring money is still listed
  // as investing.
  const invested = investors.filter((one) => one.committedAmount || one.wiredAmount)
  // The furthest stage comes first, and equal stages keep the order of the input. Sorting in place
  // does no harm to the caller's list, because filter has made a new one.
  const talking = open
    .filter(
      (one) => !invested.includes(one) && stageIndex(one.stage) >= stageIndex('first_meeting'),
    )
    .sort((a, b) => stageIndex(b.stage) - stageIndex(a.stage))
  // Columns from figuresFrom on are aligned to the end, as figures are. With 1, the first column
  // is text and the rest are figures; left out, it equals the number of titles, and no column is.
  const table = (
    titles: readonly [string, ...string[]],
    rows: string[][],
    figuresFrom = titles.length,
    totals?: string[][],
  ): Block => ({
    kind: 'table',
    columns: titles.map((title, i) => ({ title, align: i >= figuresFrom ? 'end' : 'start' })),
    rows,
    totals,
  })
  // A section without blocks yields nothing, not even its heading. That is why the callers below
  // spread an empty list when they have no rows.
  const section = (text: string, ...blocks: Block[]): Block[] =>
    blocks.length ? [{ kind: 'heading', level: 2, text }, ...blocks] : []

  return {
    title: `${round.name}: fundraising report`,
    face: 'sans',
    blocks: [
      {
        kind: 'heading',
        level: 1,
        text: `${round.details.company || round.name}: fundraising report`,
      },
      {
        kind: 'paragraph',
        text: [
          round.name,
          startDate && `since ${day(startDate)}`,
          targetCloseDate && `to close by ${day(targetCloseDate)}`,
        ]
          .filter(Boolean)
          .join(', '),
      },
      ...section(
        'Where the round stands',
        table(
          ['', 'Amount', 'Of the target'],
          (
            [
              ['Target', targetAmount],
              ['Committed', committedAmount],
              ['Wired', raisedAmount],
              ['Open', Math.max(0, targetAmount - committedAmount)],
            ] as const
          ).map(([label, amount]) => [
            label,
            money(amount),
            `${Math.round(percentOfWhole(amount, targetAmount))}%`,
          ]),
          1,
        ),
      ),
      ...section(
        'Who invests',
        ...(invested.length
          ? [
              table(
                ['Investor', 'Type', 'Committed', 'Wired'],
                invested.map((one) => [
                  labelOf(one),
                  investorTypeLabel(one.type),
                  money(one.committedAmount ?? 0),
                  money(one.wiredAmount ?? 0),
                ]),
                2,
                [['Together', '', money(committedAmount), money(raisedAmount)]],
              ),
            ]
          : []),
      ),
      ...section(
        'In talks',
        ...(talking.length
          ? [
              table(
                ['Investor', 'Stage', 'Last contact'],
                talking.map((one) => [
                  labelOf(one),
                  stageLabel(one.stage),
                  one.lastContactDate ? day(one.lastContactDate) : 'Never contacted',
                ]),
              ),
            ]
          : []),
      ),
      ...section(
        'The pipeline',
        table(
          ['Stage', 'Investors'],
          fundraiseStages.map(({ id, label }) => [
            label,
            String(open.filter(({ stage }) => stage === id).length),
          ]),
          1,
        ),
      ),
      ...section(
        'What happened lately',
        ...(activities.length
          ? [
              table(
                ['Day', 'What', 'With'],
                activities.slice(0, mostActivities).map(({ date, title, investorId }) => {
                  // An activity of the round as a whole, or of an investor who isn't in the list,
                  // gets a blank cell.
                  const investor = named.get(investorId ?? '')
                  return [day(date), title, investor ? labelOf(investor) : '']
                }),
              ),
            ]
          : []),
      ),
    ],
  }
}
