import { simulateRounds } from '#lib/equity/scenarios/simulateRounds.ts'
import { AutoGlossary } from '../../blocks/AutoGlossary.tsx'
import { ArticleLink } from '../../blocks/links.tsx'
import { Quiz } from '../../blocks/Quiz.tsx'
import { StatGrid } from '../../blocks/StatGrid.tsx'
import { TaxFigure } from '../../blocks/TaxFigure.tsx'
import { formatInteger, formatPrice, formatShare, formatShortUsd } from '../../figures.ts'
import { capTableAt, company, founders, seriesB } from '../example.ts'

const { mira } = founders

const round = simulateRounds(capTableAt('afterRound').fullyDilutedShares, [
  {
    id: 'b',
    name: 'Series B',
    raiseAmount: seriesB.raised,
    preMoneyValuation: seriesB.preMoney,
    optionPoolExpansion: seriesB.poolPercent,
  },
]).roundResults[0]!

const partSold = 0.05
const sold = mira.shares * partSold
const proceeds = sold * round.pricePerShare
const stake = (shares: number) => formatShare(shares / round.postMoneyShares)

export default function FounderSecondaries() {
  return (
    <AutoGlossary>
      <p>
        You may sell when three parties agree: your papers, your board and a buyer. That tends to
        happen in a round that goes well, from Series B on, when investors want more of the company
        than it needs to sell. As for the amount, up to a tenth of your shares rarely worries
        anyone. At a third, people ask what you know that they don’t.
      </p>
      <p>
        The money goes to you and not to the company. No new share is made, and nobody is diluted.
      </p>

      <h2 id="why">Why investors can like it</h2>
      <p>
        A founder with debts and all of their wealth in one company gets careful at the wrong time.
        Offered a decent price for the company, they take it, because it pays off the house. A
        founder who has slept well for a year holds out for the great one. So the best reason is the
        honest one: “I want to stop worrying about rent, and then build this for another five
        years.”
      </p>

      <h2 id="example">What a small sale looks like</h2>
      <p>
        {company.name} plans a Series B of {formatShortUsd(seriesB.raised)} at{' '}
        {formatShortUsd(seriesB.preMoney)} before the money. That makes{' '}
        {formatPrice(round.pricePerShare)} a share. Suppose {mira.name} sells{' '}
        {formatShare(partSold)} of what she holds to the new investor.
      </p>
      <StatGrid
        role="founder"
        items={[
          {
            value: formatInteger(sold),
            label: 'Shares sold',
            hint: `of ${formatInteger(mira.shares)}`,
          },
          { value: formatShortUsd(proceeds), label: 'Paid to her', hint: 'before tax' },
          {
            value: stake(mira.shares - sold),
            label: 'Still hers',
            hint: `${stake(mira.shares)} without the sale`,
          },
        ]}
      />
      <p>
        It changes her life and hardly her stake. In practice the price is often lower than the
        round’s. She sells common shares, and the investor came for preferred ones.
      </p>

      <h2 id="hurdles">What stands in the way</h2>
      <ul>
        <li>
          <strong>Your own signature.</strong> Unvested shares can’t be sold. For the others the
          company, and then the investors, usually have the right to buy first. They must waive it
          in writing.
        </li>
        <li>
          <strong>Your team’s strike price.</strong> A sale at a high price tells the next appraiser
          something about common shares. Options may get dearer for everyone you hire afterwards.
        </li>
        <li>
          <strong>Tax on a part you thought was a gain.</strong> In the US, if the company or one of
          its investors pays you much more than a common share is worth, the excess can count as
          pay. Ask a tax adviser about the price before it is agreed.
        </li>
        <li>
          <strong>Tax relief that needs patience.</strong> Founders’ shares are often{' '}
          <ArticleLink to="qsbs-and-long-term-planning">QSBS</ArticleLink>, free of US federal tax
          after some years. Sell a few months too early and you give that away. And if the company
          itself buys back more than <TaxFigure of="qsbsBuybackPercent" /> of its shares, by value,
          within a year of a round, the new investors can lose the relief for theirs. It is cleaner
          when the investor buys from you.
        </li>
      </ul>

      <h2 id="how">How to bring it up</h2>
      <p>
        Raise it after the round’s terms are agreed and before the papers are drafted. Name an
        amount and what it is for. Sell alongside your co-founder if both need it, and think about
        the first employees: a sale for the founders alone is remembered, while one in which early
        people may join in is a reason to stay. <ArticleLink to="tender-offers-and-secondaries" />{' '}
        explains their side.
      </p>
      <p>
        If the round isn’t wanted by more investors than it has room for, wait. Every dollar that
        goes to you is then missing in the company.
      </p>

      <Quiz
        id="founder-secondaries"
        questions={[
          {
            id: 'diluted',
            ask: 'A founder sells 200,000 shares to an investor. What happens to the other holders’ percentages?',
            options: ['They fall', 'They rise', 'They stay as they were'],
            correct: [2],
            because:
              'The shares existed before. They have a new owner, and the total hasn’t changed.',
          },
          {
            id: 'signal',
            ask: 'Which sale would worry a new investor most?',
            options: [
              '5% of a founder’s shares in a round that many want to join',
              '40% of a founder’s shares while the company struggles to fill its round',
              '8% each by two founders, to buy homes',
            ],
            correct: [1],
            because: 'It takes money that the company needs, and it looks like leaving.',
          },
          {
            id: 'price',
            ask: 'The investor offers you the full price of the new preferred shares for your common ones. What should you check first?',
            options: [
              'Whether a part of it will be taxed as pay',
              'Whether you can get more elsewhere',
              'Whether your shares turn into preferred ones',
            ],
            correct: [0],
            because:
              'In the US the amount above the common share’s value can be treated as pay, which is taxed higher and runs through payroll.',
          },
        ]}
      />
    </AutoGlossary>
  )
}
