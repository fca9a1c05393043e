/*
 * Lists the assessments that are open for practice, and lets the team open another or end one. An
 * assessment counts as open while it has a practice code, and that code makes up the link that is
 * shown for copying and opened by the button. The list comes from the shared assessments query, so
 * this page keeps only the id chosen in the select.
 */
import { ExternalLink, GraduationCap } from 'lucide-react'
import { useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { CopyField } from '#core/programs/CopyField.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { practise, useExamoraAssessments } from '../records/assessments.ts'
import { AssessmentSelect } from './AssessmentSelect.tsx'

/** Tests that anybody with their link may try. Nothing of it is stored. */
export default function PublicQuizPortal() {
  const { assessments } = useExamoraAssessments(useExamora().workspaceId)
  // Empty means that nothing is chosen, which also disables the button that opens an assessment.
  const [id, setId] = useState('')
  // Only the code decides here, not the status. The select leaves out archived assessments, but
  // one that still has a code stays in this list, where it can be ended.
  const open = assessments.filter(({ practice_code }) => practice_code)
  return (
    <>
      <Notice title="For practice alone">
        Let people try how your tests work before theirs counts. Whoever has such a link knows its
        questions, so nobody can be invited to an assessment with the same test: take a copy of it.
      </Notice>
      <Toolbar>
        <AssessmentSelect value={id} onValueChange={setId} />
        <Button
          disabled={!id}
          onClick={async () => {
            // The choice is cleared only once this has resolved. If it rejects, the assessment
            // stays selected and can be tried again.
            await practise(id, true)
            setId('')
          }}
        >
          Open to practise
        </Button>
      </Toolbar>
      {open.length > 0 ? (
        open.map(({ id: each, title, practice_code }) => (
          <Card key={each} className="flex flex-col gap-2">
            <span className="flex items-center gap-2">
              <span className="mr-auto truncate font-medium">{title}</span>
              <Button
                size="sm"
                variant="outline"
                onClick={() =>
                  window.open(publicLink(`/quiz/practice/${practice_code}`), '_blank', 'noopener')
                }
              >
                <ExternalLink aria-hidden /> Try it
              </Button>
              <Button size="sm" variant="outline" onClick={() => practise(each, false)}>
                End
              </Button>
            </span>
            <CopyField label="link" value={publicLink(`/quiz/practice/${practice_code}`)} />
          </Card>
        ))
      ) : (
        <EmptyHint
          icon={GraduationCap}
          title="No practice test yet"
          hint="Choose an assessment whose questions may become known."
        />
      )}
    </>
  )
}
