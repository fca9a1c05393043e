import { useMemo, useState } from 'react'
import { AppRules } from '#core/rules/AppRules.tsx'
import { Page, PageHeader } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readQuestions } from '#lib/forms/form.ts'
import { useInquira } from '../parts/useInquira.ts'
import { useForms } from '../records/forms.ts'
import { workflowKinds } from './workflowKinds.ts'

/** What follows from answers by itself: for one form, or for all that its author has. */
export default function WorkflowsView() {
  const { workspaceId, canEdit } = useInquira()
  const { forms } = useForms()
  const [formId, setFormId] = useState('')
  const form = forms.find(({ id }) => id === formId)
  const kinds = useMemo(() => workflowKinds(form && readQuestions(form.questions)), [form])
  return (
    <Page>
      <PageHeader
        title="Workflows"
        description="What happens when people answer. They reach your own forms, and those that you may read."
        actions={
          <Select
            aria-label="For which form"
            value={formId}
            onValueChange={setFormId}
            options={[
              { value: '', label: 'All my forms' },
              ...forms.map(({ id, title }) => ({ value: id, label: title })),
            ]}
            className="w-56"
          />
        }
      />
      <AppRules
        key={formId}
        kinds={kinds}
        workspaceId={workspaceId}
        canEdit={canEdit}
        scopeId={formId || undefined}
      />
    </Page>
  )
}
