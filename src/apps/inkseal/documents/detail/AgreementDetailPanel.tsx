import { useCallback, useEffect, useId, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { toast } from '#core/ui/toast.tsx'
import { isSignerDone, mustSign } from '#lib/signing/signers.ts'
import { useAgreementPlaces } from '../../parts/useAgreementPlaces.ts'
import { useAgreementAudit } from '../../records/audit.ts'
import type { DocumentRow } from '../../records/documents.ts'
import { useAgreementPresence } from '../../records/presence.ts'
import { useSignerEvents } from '../../records/signerEvents.ts'
import { type Signer, useInksealSigners } from '../../records/signers.ts'
import { useReminderDelivery } from '../../records/useLatestCall.ts'
import { SendAgreementWizard } from '../../sending/SendAgreementWizard.tsx'
import { askToVoid } from '../agreementCommands.ts'
import { AgreementActionsMenu } from './AgreementActionsMenu.tsx'
import { AgreementDetailHeader } from './AgreementDetailHeader.tsx'
import { AgreementDetailTabs, type DetailTab } from './AgreementDetailTabs.tsx'
import { AgreementPreviewPane } from './AgreementPreviewPane.tsx'
import { AgreementTabContent } from './AgreementTabContent.tsx'
import { AnnotationTools, useAnnotationTools } from './annotations/annotationTools.ts'

interface AgreementDetailPanelProps {
  agreement: DocumentRow
  onClose: () => void
}

/** Whose turn it is: in sequence those who stand first, else everyone who still has to sign. */
function currentSigners(
  { status, signing_order }: Pick<DocumentRow, 'status' | 'signing_order'>,
  signers: readonly Signer[],
): Signer[] {
  if (!isOpen(status)) return []
  const waiting = signers.filter(
    (signer) => mustSign(signer) && !isSignerDone(signer) && signer.status !== 'declined',
  )
  const first = Math.min(...waiting.map(({ order_position }) => order_position))
  return signing_order === 'sequential'
    ? waiting.filter(({ order_position }) => order_position === first)
    : waiting
}

/** Out with its signers, or back without all signatures. */
export const isOpen = (status: string): boolean =>
  !['completed', 'voided', 'draft'].includes(status)

/** Everything about one agreement: what waits, who signs, what was said, what happened, what proves it. */
export function AgreementDetailPanel({ agreement, onClose }: AgreementDetailPanelProps) {
  const { id, title, status } = agreement
  const titleId = useId()
  const { user } = useAuth()
  const { isNarrow } = useFrame()
  const { sign, editFields } = useAgreementPlaces()
  const { signers } = useInksealSigners(id)
  const audit = useAgreementAudit(id)
  const engagement = useSignerEvents(id)
  const { viewers, updatePresence } = useAgreementPresence(id)
  const tellPage = useCallback(
    (currentPage: number) => updatePresence({ currentPage }),
    [updatePresence],
  )
  const reminders = useReminderDelivery()
  const tools = useAnnotationTools()
  const [tab, setTab] = useState<DetailTab>('overview')
  const [isSending, setSending] = useState(false)
  const current = currentSigners(agreement, signers)
  const isSigner = current.some(
    ({ email }) => email.trim().toLowerCase() === user?.email?.toLowerCase(),
  )
  // The server holds to it; here nobody is offered what it refuses.
  const isOwn = [agreement.owner_id, agreement.created_by].includes(user?.id ?? '')
  useCommands([
    { id: 'agreement.close', label: 'Close agreement', shortcut: 'Escape', run: onClose },
  ])

  // Marks are only made while their toolbar is in view.
  const { setTool } = tools
  useEffect(() => {
    if (tab !== 'comments') setTool(null)
  }, [tab, setTool])

  const remind = async (signerId?: string) => {
    const names = current.map(({ name }) => name).join(', ')
    const isSure =
      signerId !== undefined ||
      (await confirm({
        title: `Remind ${names}?`,
        description: `${current.length > 1 ? 'Each gets' : 'They get'} a letter with their link now.`,
        confirmLabel: 'Send reminder',
      }))
    if (!isSure) return
    // A failure is told where the call is made.
    await reminders.invoke('send_now', { documentId: id, signerId }).then(
      () => toast.success('Reminder sent'),
      () => {},
    )
  }

  return (
    <AnnotationTools value={tools}>
      <section aria-labelledby={titleId} className="flex min-h-0 flex-1 flex-col">
        <AgreementDetailHeader
          agreement={agreement}
          titleId={titleId}
          viewers={viewers}
          onSign={isSigner ? () => sign(id) : undefined}
          onSend={isOwn ? () => setSending(true) : undefined}
          onClose={onClose}
          menu={
            <AgreementActionsMenu
              agreement={agreement}
              isOwn={isOwn}
              signerId={current[0]?.id}
              onRemind={() => remind()}
              onVoid={() => askToVoid([{ id, title }])}
            />
          }
        />
        <div className={isNarrow ? 'overflow-y-auto' : 'flex min-h-0 flex-1'}>
          {isNarrow && <AgreementPreviewPane agreement={agreement} isNarrow />}
          <AgreementDetailTabs
            tab={tab}
            onTabChange={setTab}
            signerCount={signers.length}
            activityCount={audit.entries.length}
            status={status}
          >
            <AgreementTabContent
              tab={tab}
              agreement={agreement}
              signers={signers}
              current={current}
              audit={audit}
              engagement={engagement}
              isReminding={reminders.isLoading}
              onRemind={remind}
              onEditFields={status === 'draft' ? editFields : undefined}
              onEditing={(isEditing) => updatePresence({ isEditing })}
            />
          </AgreementDetailTabs>
          {!isNarrow && <AgreementPreviewPane agreement={agreement} onPage={tellPage} />}
        </div>
        {isSending && (
          <SendAgreementWizard agreement={agreement} onClose={() => setSending(false)} />
        )}
      </section>
    </AnnotationTools>
  )
}
