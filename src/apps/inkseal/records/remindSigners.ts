import { callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'

/** Writes at once to everyone whose turn it is to sign. */
export const remindSigners = (documentId: string) =>
  write({
    run: async () => {
      const payload = { documentId }
      const answer = await callFunction('inkseal-reminders', { action: 'send_now', payload })
      if (!answer.success) throw new Error(answer.error ?? 'The reminder did not go out.')
    },
    changes: ['inkseal_signers', 'inkseal_audit_trail'],
    success: 'Reminder sent',
    failure: 'Nobody was reminded',
  })
