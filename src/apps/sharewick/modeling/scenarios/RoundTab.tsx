import { Plus } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Section } from '#core/ui/Page.tsx'
import type { RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'
import type { ScenarioRound } from '#lib/equity/scenarios/scenarioRound.ts'
import type { Capital } from '../../parts/useCapTable.ts'
import type { FundingRound } from '../../records/rounds.ts'
import { OwnershipStages } from './OwnershipStages.tsx'
import { OwnershipTable } from './OwnershipTable.tsx'
import { RoundCautions } from './RoundCautions.tsx'
import { RoundFields } from './RoundFields.tsx'
import { RoundFigures } from './RoundFigures.tsx'
import { roundAfter } from './startModel.ts'
import type { Baseline } from './useOutcomes.ts'

interface RoundTabProps {
  capital: Capital
  rounds: ScenarioRound[]
  earlierRounds: FundingRound[]
  result: RoundScenario
  baseline: Baseline | undefined
  onChange: (rounds: ScenarioRound[]) => void
}

/** The next rounds, and who owns what after each. */
export function RoundTab({
  capital,
  rounds,
  earlierRounds,
  result,
  baseline,
  onChange,
}: RoundTabProps) {
  const edit = (id: string, change: Partial<ScenarioRound>) =>
    onChange(rounds.map((round) => (round.id === id ? { ...round, ...change } : round)))
  const names = earlierRounds.map(({ name }) => name)
  return (
    <>
      <Card className="@container flex flex-col divide-y p-0">
        {rounds.map((round) => (
          <RoundFields
            key={round.id}
            round={round}
            result={result.roundResults.find((one) => one.round.id === round.id)}
            holders={result.finalOwnership}
            onChange={(change) => edit(round.id, change)}
            onRemove={
              rounds.length > 1
                ? () => onChange(rounds.filter(({ id }) => id !== round.id))
                : undefined
            }
          />
        ))}
        <div className="px-4 py-2">
          <Button
            variant="ghost"
            size="sm"
            className="-ml-2.5"
            onClick={() => onChange([...rounds, roundAfter(rounds, names)])}
          >
            <Plus aria-hidden />
            Add round
          </Button>
        </div>
      </Card>
      <RoundCautions capital={capital} result={result} />
      <RoundFigures result={result} />
      <Section title="Ownership">
        <OwnershipStages result={result} />
        <OwnershipTable result={result} baseline={baseline} />
      </Section>
    </>
  )
}
