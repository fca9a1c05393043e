import { LayoutTemplate, Send, Sparkles } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { messageOf } from '#core/data/errors.ts'
import { useUnsavedChanges } from '#core/frame/UnsavedChangesGuard.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { mustSign } from '#lib/signing/signers.ts'
import { plural } from '#lib/text.ts'
import { hasEnded, useInksealDocuments } from '../records/documents.ts'
import { useAgreementFields } from '../records/fields.ts'
import { useInksealSigners } from '../records/signers.ts'
import { SendAgreementWizard } from '../sending/SendAgreementWizard.tsx'
import { SignersDialog } from '../sending/SignersDialog.tsx'
import { sendNow } from '../sending/sendNow.ts'
import { SaveTemplateDialog } from '../templates/SaveTemplateDialog.tsx'
import { autoPlaceFields, withoutPlaced } from './autoPlaceFields.ts'
import { toEditorField } from './editorFields.ts'
import { FieldEditor } from './FieldEditor.tsx'
import { SaveFieldsButton } from './SaveFieldsButton.tsx'
import { SendDialog } from './SendDialog.tsx'
import { storeFields, tellSaved } from './saveEditorFields.ts'
import type { FieldEditing } from './useEditorFields.ts'

interface InksealFieldEditorProps {
  documentId: string
  /** In place of leaving for the agreements. */
  onSent?: () => void
}

/** Prepares one agreement: where its signers sign and what they fill in. */
export function InksealFieldEditor({ documentId, onSent }: InksealFieldEditorProps) {
  const { currentWorkspace } = useWorkspace()
  const documents = useInksealDocuments(currentWorkspace?.id)
  const document = documents.rows.find(({ id }) => id === documentId)
  const fields = useAgreementFields(documentId)
  const signers = useInksealSigners(documentId)
  const failure = documents.query.error ?? fields.error ?? signers.query.error
  if (document && fields.query.data && signers.query.data) {
    return (
      <AgreementEditor
        document={document}
        fields={fields}
        signers={signers.signers}
        onSent={onSent}
      />
    )
  }
  if (failure || documents.query.data) {
    return (
      <LoadFailure
        title="This agreement can’t be opened."
        error={failure ?? new Error('It no longer exists, or is not open to you.')}
        onRetry={() => Promise.all([documents.query.refetch(), fields.query.refetch()])}
        className="m-auto"
      />
    )
  }
  return <ListSkeleton items={6} className="p-6" />
}

interface AgreementEditorProps extends Pick<InksealFieldEditorProps, 'onSent'> {
  document: ReturnType<typeof useInksealDocuments>['rows'][number]
  fields: ReturnType<typeof useAgreementFields>
  signers: ReturnType<typeof useInksealSigners>['signers']
}

type Opened = 'signers' | 'send' | 'wizard' | 'template'

function AgreementEditor({ document, fields: store, signers, onSent }: AgreementEditorProps) {
  const { id } = document
  const { open } = useFrame()
  const { setDirty } = useUnsavedChanges()
  const [stored] = useState(() => store.fields.map(toEditorField))
  const known = useRef(new Set(stored.map((field) => field.id)))
  const [opened, setOpened] = useState<Opened>()
  // Who only gets a copy has nothing to fill in.
  const signing = useMemo(() => signers.filter(mustSign), [signers])
  const isClosed = hasEnded(document.status)
  const locked = isClosed
    ? 'This agreement is closed: its fields stay as they are.'
    : signers.some(({ signed_at }) => signed_at)
      ? 'Someone has signed this agreement: its fields stay where they are.'
      : undefined

  const storeAll = async ({ fields, markSaved }: FieldEditing) => {
    await storeFields(store, id, fields, known.current)
    markSaved(fields)
  }
  /** True once everything is stored. */
  const save = async (editing: FieldEditing) => {
    try {
      await storeAll(editing)
      return true
    } catch (error) {
      console.error('Save fields error:', error)
      toast.error('Failed to save fields', { description: messageOf(error) })
      return false
    }
  }
  const leave = () => {
    setDirty('fields', false)
    setOpened(undefined)
    if (onSent) onSent()
    else open('documents')
  }
  const send = async (editing: FieldEditing) => {
    try {
      await storeAll(editing)
      await sendNow(id, signing.length, 'sent')
      leave()
    } catch (error) {
      console.error('Send error:', error)
      toast.error('Failed to send document', {
        description: messageOf(error) || 'An unexpected error occurred',
      })
    }
  }
  const latest = useRef<FieldEditing>(undefined)
  const placing = useAiCall(async (pageCount: number, signal) => {
    try {
      const placed = await autoPlaceFields(id, pageCount, signing, signal)
      const editing = latest.current
      if (signal.aborted || !editing) return
      if (!placed) return void toast.error('AI returned no field suggestions')
      // Among them those that were placed by hand meanwhile.
      const fields = withoutPlaced(placed.fields, editing.fields)
      if (placed.fields.length > 0 && fields.length === 0) {
        return void toast.info('The fields that the AI proposes are all there already')
      }
      editing.addFields(fields)
      editing.select([])
      toast.success(`AI placed ${plural(fields.length, 'field')} across ${pageCount} pages`, {
        duration: placed.unread ? 12_000 : 4000,
        description: [
          `${placed.confidence}% confidence · Detected as "${placed.documentType}"`,
          placed.unread,
        ]
          .filter(Boolean)
          .join('. '),
      })
    } catch (error) {
      if (signal.aborted) return
      console.error('AI auto-place error:', error)
      toast.error('Failed to auto-place fields', {
        description: messageOf(error) || 'Please try again',
      })
    }
  })

  return (
    <FieldEditor
      title={document.title}
      fileUrl={document.file_url}
      signers={signing}
      onEditSigners={() => setOpened('signers')}
      stored={stored}
      locked={locked}
      renderActions={(editing, pageCount) => {
        latest.current = editing
        return (
          <>
            {!locked && (
              <>
                <IconButton
                  icon={LayoutTemplate}
                  label="Save as template"
                  disabled={pageCount === 0}
                  onClick={() => setOpened('template')}
                />
                {placing.isRunning ? (
                  <Button variant="ghost" onClick={placing.stop}>
                    <Spinner /> Stop placing
                  </Button>
                ) : (
                  <Button
                    variant="ghost"
                    disabled={pageCount === 0}
                    onClick={() => void placing.run(pageCount)}
                  >
                    <Sparkles aria-hidden /> Place with AI
                  </Button>
                )}
                <SaveFieldsButton
                  variant="outline"
                  disabled={pageCount === 0}
                  onSave={async () => {
                    if (await save(editing)) tellSaved(editing.fieldCount, pageCount)
                  }}
                />
                <Button disabled={pageCount === 0} onClick={() => setOpened('send')}>
                  <Send aria-hidden /> Send
                </Button>
              </>
            )}
            {opened === 'signers' && (
              <SignersDialog
                documentId={id}
                signers={signers}
                onClose={() => setOpened(undefined)}
              />
            )}
            {opened === 'send' && (
              <SendDialog
                title={document.title}
                signers={signers}
                fields={editing.fields}
                onSend={() => send(editing)}
                onMore={async () => {
                  if (await save(editing)) setOpened('wizard')
                }}
                onClose={() => setOpened(undefined)}
              />
            )}
            {opened === 'wizard' && (
              <SendAgreementWizard
                agreement={document}
                onClose={(isSent) => (isSent ? leave() : setOpened(undefined))}
              />
            )}
            {opened === 'template' && (
              <SaveTemplateDialog
                document={document}
                signers={signing}
                fields={editing.fields}
                onClose={() => setOpened(undefined)}
              />
            )}
          </>
        )
      }}
    />
  )
}
