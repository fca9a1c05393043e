import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Section } from '#core/ui/Page.tsx'
import { decideStep, useMyApprovals } from './workflows.ts'

/** What waits for whoever is signed in; nothing while there is none. */
export function Approvals({ workspaceId }: { workspaceId: string | undefined }) {
  const { data = [] } = useMyApprovals(workspaceId)
  const { open } = useFrame()
  const [refusing, setRefusing] = useState<string>()
  const [reason, setReason] = useState('')
  if (data.length === 0) return null
  return (
    <Section title="Waiting for your approval">
      <ul className="divide-y rounded-lg border bg-card">
        {data.map((asked) => (
          <li key={asked.id} className="flex min-h-12 items-center gap-3 px-4 py-2">
            <button
              type="button"
              onClick={() => open(`documents/${asked.document_id}`)}
              className="min-w-0 flex-1 text-left"
            >
              <span className="block truncate font-medium">{asked.document_title}</span>
              <span className="block truncate text-muted-foreground text-xs">
                {asked.step_label} · {asked.workflow_name}
                {asked.stands_in_for && ` · for ${asked.stands_in_for}`}
              </span>
              {asked.question && (
                <span className="mt-0.5 block whitespace-pre-line">{asked.question}</span>
              )}
            </button>
            <Button size="sm" variant="outline" onClick={() => setRefusing(asked.id)}>
              Refuse
            </Button>
            <Button size="sm" onClick={() => decideStep(asked.id, true)}>
              Approve
            </Button>
          </li>
        ))}
      </ul>
      {refusing && (
        <FormDialog
          title="Refuse it?"
          description="The workflow ends, and the agreement’s owner reads why."
          submitLabel="Refuse"
          size="sm"
          onSubmit={async () => {
            await decideStep(refusing, false, reason)
          }}
          onClose={() => {
            setRefusing(undefined)
            setReason('')
          }}
        >
          <Field label="Reason" optional className="col-span-2">
            <Textarea value={reason} onChange={(event) => setReason(event.target.value)} />
          </Field>
        </FormDialog>
      )}
    </Section>
  )
}
