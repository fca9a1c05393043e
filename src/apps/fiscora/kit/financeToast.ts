import { toast } from '#core/ui/toast.tsx'
import { friendlyErrorMessage } from './friendlyErrorMessage.ts'

type Options = Parameters<typeof toast.success>[1]

/** A text, or whatever was thrown: that becomes a sentence, or the fallback where it has none. */
function error(said: unknown, more?: string | Options): void {
  if (typeof said === 'string' && typeof more !== 'string') toast.error(said, more)
  else toast.error(friendlyErrorMessage(said, typeof more === 'string' ? more : undefined))
}

const about = (done: string) => (entity: string) => void toast.success(`${entity} ${done}`)

/** How the finance screens tell what happened. */
export const financeToast = {
  success: toast.success,
  info: toast.info,
  warn: toast.warning,
  error,
  created: about('created'),
  updated: about('updated'),
  deleted: about('deleted'),
  restored: about('restored'),
  rejected: about('rejected'),
  /** With a way back, for as long as it is shown. */
  undo: (text: string, action: () => unknown) =>
    void toast.success(text, {
      duration: 8000,
      action: {
        label: 'Undo',
        onClick: () => void Promise.resolve(action()).catch((cause) => error(cause)),
      },
    }),
}
