/*
 * Lets the user pick one of the workspace's assessments, with the choice held by the caller as an
 * id. Archived assessments are not offered, though a caller may still hold the id of one.
 */
import { Select } from '#core/ui/Select.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAssessments } from '../records/assessments.ts'

interface AssessmentSelectProps {
  value: string
  onValueChange: (id: string) => void
  placeholder?: string
}

export function AssessmentSelect({
  value,
  onValueChange,
  placeholder = 'Choose an assessment',
}: AssessmentSelectProps) {
  const { assessments } = useExamoraAssessments(useExamora().workspaceId)
  return (
    <Select
      aria-label="Assessment"
      className="w-64"
      placeholder={placeholder}
      value={value}
      onValueChange={onValueChange}
      options={assessments
        .filter(({ status }) => status !== 'archived')
        .map(({ id, title }) => ({ value: id, label: title }))}
    />
  )
}
