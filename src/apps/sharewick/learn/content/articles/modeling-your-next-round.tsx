import { simulateRounds } from '#lib/equity/scenarios/simulateRounds.ts'
import { ArticleChart } from '../../blocks/ArticleChart.tsx'
import { AutoGlossary } from '../../blocks/AutoGlossary.tsx'
import { ArticleLink, CalculatorLink } from '../../blocks/links.tsx'
import { Quiz } from '../../blocks/Quiz.tsx'
import { formatPrice, formatShare, formatShortUsd } from '../../figures.ts'
import { capTableAt, company, founders, seriesA, seriesB, stakeAt } from '../example.ts'

const { mira } = founders
const name = mira.name.split(' ')[0]
const shares = capTableAt('afterRound').fullyDilutedShares

/** What the company will spend a month, on average, if it hires as planned. */
const monthlyCost = 500_000
const months = seriesB.raised / monthlyCost

const rounds = [
  { label: 'Careful', raised: 7_000_000, preMoney: 28_000_000 },
  { label: 'Planned', raised: seriesB.raised, preMoney: seriesB.preMoney },
  { label: 'Poor', raised: seriesB.raised, preMoney: 24_000_000 },
].map((round) => {
  const { pricePerShare, postMoneyShares } = simulateRounds(shares, [
    {
      id: round.label,
      name: round.label,
      raiseAmount: round.raised,
      preMoneyValuation: round.preMoney,
      optionPoolExpansion: seriesB.poolPercent,
    },
  ]).roundResults[0]!
  return { ...round, pricePerShare, stake: mira.shares / postMoneyShares }
})
const [careful, planned, poor] = rounds as [
  (typeof rounds)[0],
  (typeof rounds)[0],
  (typeof rounds)[0],
]

export default function ModelingYourNextRound() {
  return (
    <AutoGlossary>
      <p>
        Begin with the months, not with the valuation. What must the company have reached when this
        money runs out, how long will that take, and what does each month cost? The answer is the
        amount. Only then try out prices, and see what each leaves you. You can afford the round
        whose worst version you could still live with.
      </p>

      <h2 id="amount">First the amount</h2>
      <p>
        {company.name} wants to sell in three more countries before it raises again. With the people
        that this takes, it will spend about {formatShortUsd(monthlyCost)} a month more than it
        earns. {months} months make {formatShortUsd(seriesB.raised)}. That includes half a year for
        the next search for money, which always begins earlier than you think. For your own company,
        begin with <CalculatorLink to="burn-rate">what you spend today</CalculatorLink>.
      </p>

      <h2 id="versions">Then three versions</h2>
      <p>
        One scenario is a wish. Make three: the one you plan, one with less money, and one at a
        price that would annoy you. This is what they would leave {mira.name}, who has{' '}
        {formatShare(stakeAt('afterRound', mira.name))} today:
      </p>
      <ArticleChart
        title={`${name}’s part after the Series B`}
        role="founder"
        height={230}
        xKey="round"
        unit="%"
        series={[{ key: 'stake', label: 'Her part' }]}
        data={rounds.map(({ label, raised, preMoney, stake }) => ({
          round: `${label}: ${formatShortUsd(raised)} at ${formatShortUsd(preMoney)}`,
          stake: Math.round(stake * 1000) / 10,
        }))}
      />
      <p>
        Two things stand out. The careful round leaves her as much as the planned one, because less
        money at a lower price sells the same part. What it lacks is time:{' '}
        {formatShortUsd(careful.raised)} lasts {careful.raised / monthlyCost} months at the same
        pace, so she would have to hire more slowly. And the poor round costs her about{' '}
        {Math.round((planned.stake - poor.stake) * 100)}% of the company. That hurts, but it doesn’t
        end anything. Now she knows it, and won’t panic when the first offer is low.
      </p>

      <h2 id="floor">Find your floor</h2>
      <p>
        One price deserves a mark in your model: that of the last round. Investors paid{' '}
        {formatPrice(seriesA.pricePerShare)} a share, so anything below{' '}
        {formatShortUsd(seriesA.pricePerShare * shares)} before the money is a{' '}
        <ArticleLink to="down-rounds-and-recaps">down round</ArticleLink>, with consequences beyond
        the percentages. If one of your versions comes near it, plan now for what would keep you
        away from it: spending less, a smaller round from those who know you, or more time.
      </p>

      <h2 id="pool">Don’t forget the pool</h2>
      <p>
        All three versions add {formatShare(seriesB.poolPercent / 100)} for new people. Leave that
        out, and each result looks better than it will be. The same goes for SAFEs that you may sign
        before the round. A model with fewer lines is not more careful, only more cheerful.
      </p>

      <h2 id="next">What to do with the result</h2>
      <p>
        Write three numbers on one card: the amount you need, the price you hope for, and the part
        below which you would rather stay small. Show it to your co-founder before you talk to
        investors. If your cards differ, you have found out in time. Then look one round further
        with <CalculatorLink to="dilution-stack" />, and read{' '}
        <ArticleLink to="startup-valuation-overview" /> for what moves the price.
      </p>

      <Quiz
        id="modeling-your-next-round"
        questions={[
          {
            id: 'half',
            ask: 'You could raise $10M at $40M before the money, or $5M at $20M. In which round do you sell a larger part?',
            options: ['The first', 'The second', 'It is the same part'],
            correct: [2],
            because:
              'Both sell a fifth. The rounds differ in how long the money lasts and in the price that the next one must beat.',
          },
          {
            id: 'months',
            ask: 'You will need 18 months for your next goal. For how many months should the money last?',
            options: ['18', 'About 24', '36, to be sure'],
            correct: [1],
            because:
              'Finding the next investors takes about half a year. Much more would mean selling shares for money that lies in the bank.',
          },
          {
            id: 'worst',
            ask: 'What is the use of modeling a round that you don’t want?',
            options: [
              'You know beforehand which low offer you could still accept',
              'You can show it to investors',
              'It makes the planned round look better',
            ],
            correct: [0],
            because: 'A limit that was set calmly holds better than one invented under pressure.',
          },
        ]}
      />
    </AutoGlossary>
  )
}
