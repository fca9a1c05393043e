import { addDays } from 'date-fns'
import { messageOf } from '#core/data/errors.ts'
import { writeInWords, writeTime } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { documentRecords } from '../records/documents.ts'
import { acquireActionLock, releaseActionLock } from './actionLock.ts'
import { sendNow } from './sendNow.ts'
import { saveSigners, type WizardSigner } from './wizardSigners.ts'

export interface Sending {
  documentId: string
  /** In signing order. */
  signers: readonly WizardSigner[]
  signingOrder: 'parallel' | 'sequential'
  message: string
  expiryDays: number
  /** Nothing: at once. */
  sendAt?: Date
}

const day = (date: Date, weekday?: 'short') =>
  writeInWords(date, { weekday, month: 'short', day: 'numeric', year: 'numeric' })
const time = (date: Date) => writeTime(date)

/** "Mon, Jan 5, 2026 at 3:07 PM"; the weekday only where there is room for it. */
export const writeMoment = (date: Date, weekday?: 'short') =>
  `${day(date, weekday)} at ${time(date)}`

/** Sends a draft, or leaves it for its time. True once that is settled, also when mails did not go out. */
export async function sendDraft(sending: Sending): Promise<boolean> {
  const { documentId, signers, signingOrder, message, expiryDays, sendAt } = sending
  const key = `send-doc-${documentId}`
  if (acquireActionLock(key, 5000)) {
    toast.info('Please wait', { description: 'Send already in progress.' })
    return false
  }
  const now = new Date()
  if (sendAt && !(sendAt > now)) {
    toast.error('Invalid schedule', { description: 'Scheduled time must be in the future.' })
    return false
  }
  try {
    await saveSigners(documentId, signers, signingOrder)
    // The time to sign begins when the signers get their links.
    await documentRecords.update({
      id: documentId,
      message: message.trim() || null,
      expires_at: addDays(sendAt ?? now, expiryDays).toISOString(),
      scheduled_send_at: sendAt?.toISOString() ?? null,
    })
    if (sendAt) {
      toast.success('Document scheduled!', {
        description: `Will be sent on ${writeMoment(sendAt)}`,
      })
    } else {
      await sendNow(documentId, signers.length, 'pending')
    }
    return true
  } catch (error) {
    releaseActionLock(key)
    toast.error('Failed to send', {
      description: messageOf(error) || 'An unexpected error occurred',
    })
    return false
  }
}
