import { LayoutTemplate } from 'lucide-react'
import { useState } from 'react'
import { messageOf } from '#core/data/errors.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { plural } from '#lib/text.ts'
import { useInksealTemplates } from '../records/templates.ts'
import { signerRolesOf } from '../templates/templateRecord.ts'
import { BulkSendComplete } from './BulkSendComplete.tsx'
import { BulkSendRunning } from './BulkSendRunning.tsx'
import { areRolesFilled, type BulkRoles, OtherSigners } from './OtherSigners.tsx'
import { RecipientsStep } from './RecipientsStep.tsx'
import type { BulkRecipient } from './recipients.ts'
import { TemplatePicker } from './TemplatePicker.tsx'
import { useBulkSend } from './useBulkSend.ts'

const BULK_SEND_STEPS = [
  { key: 'template', label: 'Select Template' },
  { key: 'recipients', label: 'Add Recipients' },
  { key: 'review', label: 'Review & Send' },
  { key: 'sending', label: 'Sending' },
  { key: 'complete', label: 'Complete' },
] as const
type Step = (typeof BULK_SEND_STEPS)[number]['key']

/** One template for many people: each gets an agreement of their own. */
export default function InksealBulkSend() {
  const { currentWorkspace } = useWorkspace()
  const { open } = useFrame()
  const { templates, isLoading, query } = useInksealTemplates(currentWorkspace?.id)
  const bulk = useBulkSend()
  const [chosenStep, setStep] = useState<Step>('template')
  const [templateId, setTemplateId] = useState<string | null>(null)
  const [search, setSearch] = useState('')
  const [recipients, setRecipients] = useState<readonly BulkRecipient[]>([])
  const [message, setMessage] = useState('')
  const [roles, setRoles] = useState<BulkRoles>({ recipient: 0, others: {} })
  const template = templates.find(({ id }) => id === templateId)
  const roleNames = template ? signerRolesOf(template) : []
  const step = chosenStep === 'sending' && !bulk.isRunning ? 'complete' : chosenStep
  const position = BULK_SEND_STEPS.findIndex(({ key }) => key === step)

  const send = async () => {
    if (!template || !currentWorkspace) return
    try {
      await bulk.start({ recipients, templateId: template.id, message, roles }, currentWorkspace.id)
      setStep('sending')
    } catch (error) {
      toast.error('Nothing was sent', { description: messageOf(error) })
    }
  }
  const startOver = () => {
    bulk.reset()
    setRecipients([])
    setMessage('')
    setStep('template')
  }

  if (query.error && !query.data) {
    return <LoadFailure error={query.error} onRetry={query.refetch} />
  }
  if (!isLoading && templates.length === 0) {
    return (
      <EmptyState
        icon={LayoutTemplate}
        title="Bulk sending begins with a template"
        description="Place the fields of a contract once, then send it to a whole list."
        actionLabel="Go to templates"
        onAction={() => open('templates')}
      />
    )
  }
  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-6">
      <ol className="flex flex-wrap gap-x-6 gap-y-2 border-b pb-3">
        {BULK_SEND_STEPS.map(({ key, label }, i) => (
          <li
            key={key}
            aria-current={key === step ? 'step' : undefined}
            className={cn(
              'flex items-center gap-2',
              key === step ? 'font-medium' : 'text-muted-foreground',
            )}
          >
            <span
              className={cn(
                'grid size-5 place-items-center rounded-full text-2xs tabular-nums',
                i <= position ? 'bg-primary-fill text-white' : 'bg-accent',
              )}
            >
              {i + 1}
            </span>
            {label}
          </li>
        ))}
      </ol>

      {step === 'template' && (
        <TemplatePicker
          templates={templates}
          selectedId={templateId}
          onSelect={(id) => {
            setTemplateId(id)
            setRoles({ recipient: 0, others: {} })
          }}
          searchQuery={search}
          onSearch={setSearch}
          isLoading={isLoading}
        />
      )}
      {step === 'recipients' && <RecipientsStep recipients={recipients} onChange={setRecipients} />}
      {step === 'review' && template && (
        <>
          <Card>
            <h2 className="font-semibold text-base">{template.name}</h2>
            <p className="text-muted-foreground">
              Goes to {plural(recipients.length, 'recipient')}, each with a link of their own.
            </p>
          </Card>
          {roleNames.length > 1 && (
            <OtherSigners names={roleNames} roles={roles} onChange={setRoles} />
          )}
          <Field label="Message to the signers" optional>
            <Textarea value={message} onChange={(event) => setMessage(event.target.value)} />
          </Field>
        </>
      )}
      {step === 'sending' && (
        <BulkSendRunning progress={bulk.progress} recipients={bulk.recipients} />
      )}
      {step === 'complete' && (
        <BulkSendComplete
          total={bulk.progress.total}
          sent={bulk.progress.completed}
          failed={bulk.progress.failed}
          templateName={template?.name || 'Bulk Send'}
          errors={bulk.progress.errors}
          warning={bulk.recipients.find(({ status, error }) => status === 'sent' && error)?.error}
          onViewDocuments={() => open('documents')}
          onSendMore={startOver}
        />
      )}

      {position < 3 && (
        <div className="flex justify-end gap-2">
          {position > 0 && (
            <Button
              variant="outline"
              onClick={() => setStep(step === 'review' ? 'recipients' : 'template')}
            >
              Back
            </Button>
          )}
          {step === 'review' ? (
            <Button disabled={!areRolesFilled(roleNames, roles)} onClick={send}>
              Send to {recipients.length}
            </Button>
          ) : (
            <Button
              disabled={step === 'template' ? !template : recipients.length === 0}
              onClick={() => setStep(step === 'template' ? 'recipients' : 'review')}
            >
              Next
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
