/*
 * Draws two lists, one above the other: the challenges to the valuation with their answers, then
 * the negotiation scenarios. Each list is an OpenEntries that is handed a register from
 * valuationDefense.ts and two functions, one for the head of an entry and one for its body. The
 * keys stored with a challenge pick its two badges through lookOf, and PlayBody lays out a
 * scenario.
 */
import { SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { NoteBox, Points } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import {
  CHALLENGE_FREQUENCY,
  challenges,
  DEFENSE_STRENGTH,
  type NegotiationPlay,
  plays,
} from './valuationDefense.ts'

/** All that is prepared to hold the valuation. */
export default function ValuationDefense() {
  // SecondOfferContext is true around the second list alone, so whatever reads it below can tell
  // that list from the first.
  return (
    <>
      <OpenEntries
        title="What they hold against it"
        register={challenges}
        head={({ challenge, frequency, strength }) => (
          <RowHead title={challenge}>
            <LookBadge look={lookOf(CHALLENGE_FREQUENCY, frequency)} />
            <LookBadge look={lookOf(DEFENSE_STRENGTH, strength)} />
          </RowHead>
        )}
        body={({ response, evidence }) =>
          (response || evidence?.length) && (
            <div className="flex flex-col gap-3">
              {response && (
                <NoteBox title="Your answer" hue="emerald">
                  {response}
                </NoteBox>
              )}
              <Points items={evidence} mark="✓" />
            </div>
          )
        }
      />
      <SecondOfferContext value>
        <OpenEntries
          title="Negotiation scenarios"
          register={plays}
          head={({ scenario }) => <span className="block truncate">{scenario}</span>}
          body={(play) => <PlayBody {...play} />}
        />
      </SecondOfferContext>
    </>
  )
}

/**
 * Each of the five boxes is drawn even when nothing was written, so gaps in the preparation stay
 * visible. The dash is chosen with || and not ??, because a text that was left empty has to show
 * it too.
 */
const PlayBody = (play: NegotiationPlay) => (
  <div className="flex flex-col gap-3">
    <NoteBox title="Their Position" hue="rose">
      <em>{play.investorPosition || '—'}</em>
    </NoteBox>
    <NoteBox title="Your Anchor" hue="emerald">
      {play.yourAnchor || '—'}
    </NoteBox>
    <NoteBox title="🚫 Walk-Away Point" hue="amber">
      {play.walkAwayPoint || '—'}
    </NoteBox>
    <NoteBox title="♟️ Tactical Moves" hue="blue">
      <Points items={play.tacticalMoves} mark="→" />
    </NoteBox>
    <NoteBox title="🎯 Expected Outcome">{play.outcome || '—'}</NoteBox>
  </div>
)
