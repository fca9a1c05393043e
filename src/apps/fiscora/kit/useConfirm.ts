import type { ReactNode } from 'react'
import { confirm as ask } from '#core/ui/confirm.tsx'

interface ConfirmRequest {
  title?: string
  description?: ReactNode
  confirmLabel?: string
  cancelLabel?: string
  destructive?: boolean
}

let last: Promise<unknown> = Promise.resolve()

/** Questions that come while another one is open wait for their turn. */
function confirm({
  title = 'Are you sure?',
  confirmLabel = 'Continue',
  ...request
}: ConfirmRequest = {}): Promise<boolean> {
  const answer = last.then(() => ask({ title, confirmLabel, destructive: true, ...request }))
  last = answer.catch(() => {})
  return answer
}

/** Gives the function that asks before something is lost; true when the user agrees. */
export const useConfirm = () => confirm
