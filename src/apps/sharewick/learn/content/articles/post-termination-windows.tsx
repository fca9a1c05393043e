import { writeDay } from '#core/ui/dayText.ts'
import { addMonths, daysBetween } from '#lib/day.ts'
import { estimateExerciseTax } from '#lib/grants/exerciseTax.ts'
import { exercisableShares, postTerminationDeadline } from '#lib/grants/leaving.ts'
import { AutoGlossary } from '../../blocks/AutoGlossary.tsx'
import { ArticleLink } from '../../blocks/links.tsx'
import { Quiz } from '../../blocks/Quiz.tsx'
import { StatGrid } from '../../blocks/StatGrid.tsx'
import { TaxFigure } from '../../blocks/TaxFigure.tsx'
import { formatInteger, formatPrice, formatUsd } from '../../figures.ts'
import { fairValues, grants } from '../example.ts'
import { taxLimits } from '../taxLimits.ts'

const lastDay = '2027-02-01'
const tomas = { ...grants.tomas, termination_date: lastDay }
const name = tomas.recipient_name.split(' ')[0]!
const vested = exercisableShares(tomas, lastDay)
const byPlan = postTerminationDeadline(tomas)!
const asIso = addMonths(lastDay, taxLimits.isoAfterLeavingMonths.value)

const value = fairValues.at(-1)!.perShare
const { totalTax } = estimateExerciseTax({
  shares: vested,
  strikePrice: tomas.strike_price,
  fmv: value,
  grantType: 'nso',
  region: 'us',
})

export default function PostTerminationWindows() {
  return (
    <AutoGlossary exclude={['safe']}>
      <p>
        Usually you have 90 days from your last day at work. After that your vested options are
        gone, however long you earned them. The number stands in your grant agreement or in the plan
        behind it. Some companies give a month, others ten years; only California asks private ones
        for <TaxFigure of="californiaExerciseDays" /> at least. What federal law does set, in the
        US, is a second date, and it decides how you are taxed.
      </p>

      <h2 id="two-dates">90 days are not three months</h2>
      <p>
        ISOs keep their tax advantage only if you exercise within{' '}
        <TaxFigure of="isoAfterLeavingMonths" /> of leaving. People take that to be the same as 90
        days. It depends on the calendar. Say {tomas.recipient_name} leaves on {writeDay(lastDay)},
        with {formatInteger(vested)} vested options.
      </p>
      <StatGrid
        role="employee"
        items={[
          { value: writeDay(asIso), label: 'Last day as an ISO', hint: 'three months, by law' },
          { value: writeDay(byPlan), label: 'Last day to buy', hint: '90 days, by his plan' },
          { value: formatUsd(vested * tomas.strike_price), label: 'Price of the shares' },
        ]}
      />
      <p>
        If he waits for the {daysBetween(lastDay, byPlan)}th day, he still gets the shares. But his
        options are then NSOs, and their value above his price counts as pay. With a share at{' '}
        {formatPrice(value)} that means about {formatUsd(totalTax)} in federal tax and social
        contributions, for being late by {daysBetween(asIso, byPlan) === 1 ? 'a day' : 'days'}. Aim
        for a week before the earlier date. Payments and forms take time too.
      </p>

      <h2 id="starts">When the clock starts</h2>
      <p>
        With the end of your employment, which may not be the day you clear your desk. Three cases
        cause trouble:
      </p>
      <ul>
        <li>
          <strong>You stay on as a consultant.</strong> Many plans let your options live on, as you
          still serve the company. The three months for ISOs run all the same, since you are no
          longer an employee.
        </li>
        <li>
          <strong>You are released from work but still paid.</strong> Ask which day the company
          enters as your last one, and have it in writing.
        </li>
        <li>
          <strong>You are on a long leave.</strong> For ISOs, after three months away you may count
          as having left, unless a law or contract holds your job for you.
        </li>
      </ul>
      <p>
        Other reasons have other dates. After an illness that ends your working life, or a death,
        plans usually give a year or so, and in California no less than{' '}
        <TaxFigure of="californiaExerciseMonths" />. Whoever is dismissed for serious misconduct
        often loses everything on the spot, vested or not.
      </p>

      <h2 id="longer">Asking for more time</h2>
      <p>
        A window of several years turns a forced bet into a choice. You see how the company does,
        and pay once somebody wants to buy. The price for it is the ISO advantage, which is a good
        trade if you couldn’t have paid for the shares anyway.
      </p>
      <p>
        The best moment to ask is before you join, the second best while you are leaving on good
        terms. The board has to approve it, so ask weeks ahead. One caution: a longer window offered
        for existing ISOs can change how they are taxed from the day you accept, even if you then
        buy quickly. Ask what happens to yours before you say yes. And no window outlives the
        option, which ends <TaxFigure of="isoLifeYears" /> after the grant at the latest if it is an
        ISO.
      </p>

      <h2 id="yours">Find your two dates today</h2>
      <p>
        Search your grant agreement for “termination of service”, even if you have no plans to go.
        If the number is 90 and the price is high, you now know what leaving would cost, and can{' '}
        <ArticleLink to="financing-your-exercise">prepare for it</ArticleLink>. If you are going
        soon, work through the <ArticleLink to="leaving-a-startup-checklist">checklist</ArticleLink>
        .
      </p>

      <Quiz
        id="post-termination-windows"
        questions={[
          {
            id: 'ten-years',
            ask: 'Your company gives everyone five years to exercise. You leave with ISOs and buy after two. What do you have?',
            options: [
              'Shares, taxed as from an NSO',
              'Shares, with the full ISO advantage',
              'Nothing, ISOs end after three months',
            ],
            correct: [0],
            because:
              'The company’s window keeps the option alive. The law’s three months decide only how it is taxed.',
          },
          {
            id: 'consultant',
            ask: 'You stop being an employee in June and advise the company until December. Until when can your ISOs be exercised as ISOs?',
            options: ['March of the next year', 'September', 'December'],
            correct: [1],
            because: 'The three months run from the end of the employment. Advising isn’t one.',
          },
          {
            id: 'first',
            ask: 'Which date should stand in your calendar?',
            options: [
              'The later of the two, to keep all options open',
              'The day on which the company reminds you',
              'The earlier of the two, less a week',
            ],
            correct: [2],
            because: `${name} would have paid a day’s delay with almost a third of his gain on paper.`,
          },
        ]}
      />
    </AutoGlossary>
  )
}
