/*
 * Lets the team take an assessment the way a candidate does, with answers held in memory alone.
 * The frame's detail names the assessment, whose paper is queried and given to the test runner.
 * Without one, a built-in sample is shown, and an assessment without questions gets a notice.
 */
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { Given } from '../quiz/paper.ts'
import { TestRunner } from '../quiz/TestRunner.tsx'
import { AssessmentSelect } from './AssessmentSelect.tsx'
import { samplePreviewAssessment, useExamoraTestTaking } from './useExamoraTestTaking.ts'

/** How an assessment is taken, for the team: nothing of it is stored. */
export default function TestTakingPortal() {
  // The choice lives in the frame and not in local state: picking an assessment opens
  // "test-portal/" with its id, and the id comes back from here.
  const { detail: id, open } = useFrame()
  const query = useExamoraTestTaking(id || undefined)
  return (
    <div className="h-full overflow-y-auto">
      <Toolbar className="px-6 pt-4">
        <AssessmentSelect value={id} onValueChange={(next) => open(`test-portal/${next}`)} />
        <p className="text-muted-foreground">A preview. No clock runs, and nothing is stored.</p>
      </Toolbar>
      {id ? (
        <QueryView query={query}>
          {({ assessment, paper }) =>
            paper.sections.some(({ questions }) => questions.length > 0) ? (
              <Trying
                key={id}
                title={assessment.title}
                company={assessment.description ?? ''}
                paper={paper}
              />
            ) : (
              <Notice className="m-6">This assessment has no questions yet.</Notice>
            )
          }
        </QueryView>
      ) : (
        <Trying key="sample" {...samplePreviewAssessment} />
      )}
    </div>
  )
}

/**
 * The caller gives it a key for each assessment, so switching to another mounts it anew and drops
 * the answers to the last.
 */
function Trying(shown: typeof samplePreviewAssessment) {
  const [answers, setAnswers] = useState<Record<string, Given>>({})
  return (
    <TestRunner
      {...shown}
      className="min-h-0"
      answers={answers}
      onGive={(question, given) => setAnswers((held) => ({ ...held, [question]: given }))}
      onSubmit={() => {
        // Leaves the runner without answers, so that the preview can be taken again.
        setAnswers({})
        toast.info('This was a preview. Nothing was handed in.')
      }}
    />
  )
}
