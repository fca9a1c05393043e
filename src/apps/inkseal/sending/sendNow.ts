import { BackendError, toBackendError } from '#core/data/errors.ts'
import { toast } from '#core/ui/toast.tsx'
import { documentRecords } from '../records/documents.ts'
import { type SendResult, sendAgreement } from '../records/sendAgreement.ts'
import { withRetry } from './actionLock.ts'

/** The call never arrived, or the server broke: another try may do. A refusal has a reason to mend. */
const isOutage = (error: unknown) =>
  ['network', 'server', 'unknown', 'missing_function'].includes(toBackendError(error).kind)

/**
 * Opens an agreement for signing and mails the links, then says how far that went. Fails with the reason
 * when the agreement can't be sent as it is, such as for a locked file; it then stays a draft.
 */
export async function sendNow(
  documentId: string,
  signerCount: number,
  openStatus: 'pending' | 'sent',
): Promise<void> {
  let result: SendResult
  try {
    result = await withRetry(() => sendAgreement(documentId), {
      maxAttempts: 2,
      baseDelayMs: 1000,
      isWorthwhile: isOutage,
    })
  } catch (error) {
    if (error instanceof BackendError && !isOutage(error)) throw error
    console.error('inkseal-send error:', error)
    // Its first opened link then opens it for signing.
    await documentRecords.update({ id: documentId, status: openStatus })
    toast.warning('Document saved but emails may not have been sent', {
      description: 'The document is ready for signing via direct links.',
    })
    return
  }
  tellSent(result, signerCount)
}

function tellSent({ success, notified, failed, error }: SendResult, signerCount: number): void {
  if (success) {
    toast.success('Document sent for signing!', {
      description: `${notified} signer${notified > 1 ? 's' : ''} will receive signing links.`,
    })
  } else if (notified > 0) {
    toast.warning(`Partially sent: ${notified} of ${signerCount} emails delivered`, {
      description: `${failed} email${failed > 1 ? 's' : ''} failed to send. ${error ?? ''}`,
    })
  } else {
    toast.error('Failed to send emails', {
      description: `Document is saved but no emails were delivered. Please check signer email addresses. ${error}`,
    })
  }
}
