import { AppRules } from '#core/rules/AppRules.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAssessments } from '../records/assessments.ts'
import { useLetters } from '../records/messages.ts'
import { assessmentRules } from './assessmentRuleKinds.ts'

/** What happens by itself when candidates get on. No rule turns anybody down. */
export default function AssessmentAutomations() {
  const { workspaceId, isAdmin } = useExamora()
  const { assessments } = useExamoraAssessments(workspaceId)
  const letters = useLetters(workspaceId)
  return (
    <AppRules
      kinds={assessmentRules(assessments, letters)}
      workspaceId={workspaceId}
      canEdit={isAdmin}
    />
  )
}
