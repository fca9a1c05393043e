/*
 * Shows a contract's negotiation one round at a time, with controls to pick, start and restate
 * rounds. `NegotiationTab` loads the rounds, decides whether the user may edit and passes the
 * selected round to `Round`, which loads that round's redlines, sums them up and lists them as
 * cards. There, redlines can be added, and the AI can be asked about one of them. Both components
 * register their main action as a command besides showing it as a button.
 */
import { Plus, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { optionsOf } from '#lib/optionsOf.ts'
import type { ContractAnswers } from '../ai-suite/contractAi.ts'
import { useContractAi } from '../ai-suite/useContractAi.ts'
import type { ContractTabProps } from '../contract/contractTabs.ts'
import { usePactora } from '../parts/usePactora.ts'
import type { Contract } from '../records/contracts.ts'
import { AddRedlineDialog } from './AddRedlineDialog.tsx'
import { NegotiationEmptyState } from './NegotiationEmptyState.tsx'
import {
  createRound,
  type NegotiationRound,
  type RoundStatus,
  redlineStats,
  redlines,
  roundStatuses,
  rounds,
} from './negotiation.ts'
import { RedlineCard } from './RedlineCard.tsx'
import { RedlineProgressPanel } from './RedlineProgressPanel.tsx'

/**
 * In any other status the tab is for reading, whatever the user's rights.
 */
const isUnsigned = ({ status }: Contract) =>
  ['draft', 'negotiation', 'pending_approval', 'approved'].includes(status)

/** The rounds of one contract; the latest is in front. */
export default function NegotiationTab({ contract }: ContractTabProps) {
  const { mayChange } = usePactora()
  const { query } = rounds.useList(contract.id)
  // Stays undefined until the user picks or starts a round; until then the last one is shown.
  const [chosen, setChosen] = useState<string>()
  const canEdit = mayChange(contract) && isUnsigned(contract)
  const all = query.data ?? []
  // The number follows the last round in the list: after round 3 the label says 4, with no rounds
  // it says 1. It is just a label; `createRound` gets the contract's id alone.
  const start: Command = {
    id: 'negotiation.start',
    label: `Start Round ${(all.at(-1)?.round_number ?? 0) + 1}`,
    icon: Plus,
    available: canEdit,
    // Selects the new round at once. Until the list contains it, the lookup below falls back to
    // the last entry.
    run: async () => setChosen((await createRound(contract.id)).id),
  }
  // Held back until the rounds are loaded, since `all` is empty before that and the label would
  // say Round 1.
  useCommands(query.data ? [start] : [])
  return (
    <QueryView
      query={query}
      failure="The rounds could not be loaded."
      empty={<NegotiationEmptyState {...(canEdit && { onCreateRound: start.run })} />}
    >
      {(list) => {
        // Relies on the list running from oldest to newest, and on `QueryView` showing `empty`
        // when there are no rounds. `Round` is keyed by id below, so switching rounds starts it
        // afresh: an open dialog and earlier advice don't carry over.
        const round = list.find(({ id }) => id === chosen) ?? list.at(-1)!
        return (
          <div className="flex max-w-4xl flex-col gap-5">
            <Toolbar>
              <Select
                aria-label="Round"
                className="w-60"
                value={round.id}
                onValueChange={setChosen}
                options={list.map(({ id, title, round_number, status }) => ({
                  value: id,
                  label: title || `Round ${round_number}`,
                  detail: roundStatuses[status as RoundStatus]?.label,
                }))}
              />
              <Select
                aria-label="How the round stands"
                className="w-36"
                value={round.status}
                disabled={!canEdit}
                onValueChange={(status) => void rounds.update({ id: round.id, status })}
                options={optionsOf(roundStatuses)}
              />
              {canEdit && <CommandButton command={start} className="ml-auto" />}
            </Toolbar>
            <Round key={round.id} round={round} contract={contract} canEdit={canEdit} />
          </div>
        )
      }}
    </QueryView>
  )
}

interface RoundProps {
  round: NegotiationRound
  contract: Contract
  canEdit: boolean
}

/**
 * One round's redlines, with the tools for them.
 */
function Round({ round, contract, canEdit }: RoundProps) {
  const { query } = redlines.useList(round.id)
  const [isAdding, setAdding] = useState(false)
  const { getRedlineSuggestions, isAnalyzing } = useContractAi()
  const [advice, setAdvice] = useState<ContractAnswers['redline_suggestions']>()
  // Guards adding and the AI check. The cards get `canEdit` instead, so pending redlines can still
  // be settled in a round that is no longer open.
  const isOpen = canEdit && round.status === 'open'
  // Empty while loading, which also hides the progress panel and the AI button until there is
  // something to count.
  const all = query.data ?? []

  const add: Command = {
    id: 'redline.add',
    label: 'Add Redline',
    icon: Plus,
    available: isOpen,
    run: () => setAdding(true),
  }
  useCommands([add])

  async function analyze() {
    // Takes the first pending redline that has original text. Given an accepted one, a pending
    // addition without original text and a pending replacement, it picks the third.
    const first = all.find(({ status, original_text }) => status === 'pending' && original_text)
    if (!first) return void toast.info('No pending redlines with text to analyze')
    // The model sees the title and the original wording, not the proposed text or the comment.
    const found = await getRedlineSuggestions({
      title: contract.title || 'Contract Clause',
      body: first.original_text ?? '',
      riskTolerance: 'medium',
    })
    // Without an answer, advice from an earlier check stays on screen.
    if (!found) return
    setAdvice(found)
    // The toast carries the first 80 characters; the notice above the list shows the whole
    // assessment.
    toast.success('AI suggestions generated', {
      description: found.overall_assessment.slice(0, 80),
    })
  }

  return (
    <>
      {all.length > 0 && <RedlineProgressPanel stats={redlineStats(all)} />}
      {advice && (
        <Notice
          title={advice.overall_assessment}
          actions={
            <Button variant="ghost" size="sm" onClick={() => setAdvice(undefined)}>
              Close
            </Button>
          }
        >
          <ul className="mt-1 flex flex-col gap-2">
            {advice.suggestions.map(({ original_text, suggested_text, reason }) => (
              <li key={original_text + suggested_text}>
                <p className="text-foreground">{suggested_text}</p>
                <p>{reason}</p>
              </li>
            ))}
          </ul>
        </Notice>
      )}
      {isOpen && (
        <Toolbar>
          <CommandButton command={add} size="sm" />
          {all.length > 0 && (
            <Button variant="outline" size="sm" busy={isAnalyzing} onClick={() => void analyze()}>
              <Sparkles aria-hidden /> AI check
            </Button>
          )}
        </Toolbar>
      )}
      <QueryView
        query={query}
        failure="The redlines could not be loaded."
        empty={
          <EmptyHint
            icon={Plus}
            title="No redlines yet"
            hint="Enter what either side wants changed. What is accepted stands in the text."
          />
        }
      >
        {(list) => (
          <ul className="flex flex-col gap-3">
            {list.map((redline) => (
              <li key={redline.id}>
                <RedlineCard redline={redline} canEdit={canEdit} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {isAdding && (
        <AddRedlineDialog
          contractId={contract.id}
          roundId={round.id}
          onSubmit={redlines.add}
          onClose={() => setAdding(false)}
        />
      )}
    </>
  )
}
