/*
 * Loads one candidate by id and builds their page: status, assessments, competencies, activity,
 * scorecards and notes. CandidateProfile deals with loading and with a candidate that cannot be
 * shown, so Profile and its hooks run with a real one. Invitations and results come from two
 * separate queries, and historyOf joins them into the entries that both the cards and the timeline
 * draw. A single state says which dialog is open, and choosing the status "hired" opens one as
 * well.
 */
import { Mail, Pencil, Send } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { candidateStatuses } from '#lib/assessments/vocabulary.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { InviteDialog } from '../invitations/InviteDialog.tsx'
import { WriteDialog } from '../letters/WriteDialog.tsx'
import { Tags } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { type AssessmentCandidate, candidates, useCandidate } from '../records/candidates.ts'
import { type AssessmentInvitation, invitations } from '../records/invitations.ts'
import { type AssessmentResult, useResultsOf } from '../records/results.ts'
import { ActivityTimeline } from './ActivityTimeline.tsx'
import type { AssessmentHistoryEntry } from './activity.ts'
import { CandidateDialog } from './CandidateManagement.tsx'
import { CandidateNotes } from './CandidateNotes.tsx'
import { CompetencyProfile } from './CompetencyProfile.tsx'
import { HiredDialog } from './HiredDialog.tsx'
import { InvitationHistoryCard } from './InvitationHistoryCard.tsx'
import { ReviewerScorecards } from './ReviewerScorecards.tsx'

/**
 * A query that ends in null counts as empty and shows the text instead of a profile. The check
 * inside the render function also narrows the type, as Profile does not accept null.
 */
export function CandidateProfile({ id }: { id: string }) {
  const query = useCandidate(id)
  return (
    <QueryView
      query={query}
      isEmpty={(candidate) => candidate === null}
      empty={<p className="text-muted-foreground">This candidate is not open to you.</p>}
    >
      {(candidate) => (candidate ? <Profile candidate={candidate} /> : null)}
    </QueryView>
  )
}

/**
 * Makes one entry per invitation, in the order given. A result whose invitation is not among those
 * passed in does not appear. The type leaves out the token, so nothing here can come to depend on
 * it.
 */
const historyOf = (
  invited: readonly Omit<AssessmentInvitation, 'token'>[],
  results: readonly AssessmentResult[],
): AssessmentHistoryEntry[] =>
  invited.map((invitation) => {
    // Undefined for an invitation that has no result, which the lines below have to allow for.
    const result = results.find(({ invitation_id }) => invitation_id === invitation.id)
    // flags.tab_switch is read below without a check, so this has to yield an object even when
    // there is no result.
    const flags = readObject(result?.anti_cheat_flags)
    // score and passed come from the invitation, while totalScore and maxScore come from the
    // result. Spreading undefined adds no keys, so without a result both totals are absent rather
    // than 0. InvitationHistoryCard relies on that: a completed entry without totalScore is shown
    // as waiting to be graded.
    return {
      id: invitation.id,
      assessmentTitle: invitation.assessment_title,
      status: invitation.status,
      sentAt: invitation.sent_at,
      startedAt: invitation.started_at,
      completedAt: invitation.completed_at,
      expiresAt: invitation.expires_at,
      score: invitation.score,
      passed: invitation.passed,
      ...(result && { totalScore: result.total_score, maxScore: result.max_score }),
      tabSwitches: readNumber(flags.tab_switch, 0),
    }
  })

/** All that is known about one candidate, for those who decide. */
function Profile({ candidate }: { candidate: AssessmentCandidate }) {
  const { id, name, email, status, tags } = candidate
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  // One value instead of four flags, so two of these dialogs can't be open at once. Undefined
  // means none.
  const [asked, setAsked] = useState<'edit' | 'invite' | 'write' | 'hired'>()
  const close = () => setAsked(undefined)
  // Invitations arrive in pages, and readOn, where present, fetches more. The history therefore
  // covers the rows read so far, not necessarily every invitation of the candidate.
  const invited = invitations.usePages(workspaceId, { only: { candidate_id: id } })
  // The empty list stands in until the results have arrived. Meanwhile the entries carry no totals
  // and the cards have nothing to open.
  const { data: results = [] } = useResultsOf([id])
  // Worked out anew on each render, so results that arrive after the invitations find their way
  // into the entries without any effect or stored copy.
  const history = historyOf(invited.rows, results)
  return (
    <>
      <Toolbar>
        <span className="min-w-0">
          <h1 className="truncate font-semibold text-lg">{name}</h1>
          <span className="flex items-center gap-2 text-muted-foreground">
            {email}
            <Tags tags={tags} />
          </span>
        </span>
        <Select
          aria-label="Status"
          className="w-36 sm:ml-auto"
          value={status}
          options={optionsOf(candidateStatuses)}
          onValueChange={async (next) => {
            // The status is saved before the hired dialog is asked for. If the update throws, the
            // next line is not reached and nobody is offered as hired whose status was not stored.
            await candidates.update({ id, status: next })
            if (next === 'hired') setAsked('hired')
          }}
        />
        <CommandButton
          variant="outline"
          command={{
            id: 'candidate.edit',
            label: 'Edit',
            icon: Pencil,
            run: () => setAsked('edit'),
          }}
        />
        <CommandButton
          variant="outline"
          command={{
            id: 'candidate.write',
            label: 'Write',
            icon: Mail,
            run: () => setAsked('write'),
          }}
        />
        <CommandButton
          command={{
            id: 'candidate.invite',
            label: 'Invite',
            icon: Send,
            run: () => setAsked('invite'),
          }}
        />
      </Toolbar>
      <div className="@container">
        <div className="grid @4xl:grid-cols-2 items-start gap-4">
          <section className="flex min-w-0 flex-col gap-3">
            <h2 className="font-medium">Assessments</h2>
            {history.length > 0 ? (
              history.map((entry) => {
                // The entry carries the invitation's id but not the result's, so the result is
                // looked up again here for its link. Without one, onOpen is undefined and the card
                // shows its title as plain text.
                const result = results.find(({ invitation_id }) => invitation_id === entry.id)
                return (
                  <InvitationHistoryCard
                    key={entry.id}
                    entry={entry}
                    onOpen={result && (() => open(`results/${result.id}`))}
                  />
                )
              })
            ) : (
              <EmptyHint icon={Send} title="Never invited" hint="Invite them to see how they do." />
            )}
            <h2 className="mt-2 font-medium">Competencies</h2>
            <CompetencyProfile results={results} />
            <h2 className="mt-2 font-medium">Activity</h2>
            <Card>
              <ActivityTimeline history={history} />
            </Card>
          </section>
          <section className="flex min-w-0 flex-col gap-3">
            <h2 className="font-medium">Scorecards</h2>
            <ReviewerScorecards candidateId={id} />
            <h2 className="mt-2 font-medium">Notes</h2>
            <CandidateNotes candidateId={id} />
          </section>
        </div>
      </div>
      {invited.readOn && (
        <Button variant="ghost" onClick={() => void invited.readOn?.()}>
          Show more
        </Button>
      )}
      {asked === 'edit' && <CandidateDialog candidate={candidate} onClose={close} />}
      {asked === 'invite' && <InviteDialog candidateIds={[id]} onClose={close} />}
      {asked === 'write' && <WriteDialog candidateIds={[id]} onClose={close} />}
      {asked === 'hired' && <HiredDialog candidate={candidate} onClose={close} />}
    </>
  )
}
