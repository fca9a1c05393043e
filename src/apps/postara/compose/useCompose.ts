import { createContext, use } from 'react'
import type { MailMessage, MailThread } from '../records/mail.ts'
import type { ComposeDraft, ComposeMode } from './composeDraft.ts'

export interface ComposeState {
  composeOpen: boolean
  /** Begins a letter, or an answer to a thread or one of its mails; "text" stands in it already. */
  openCompose: (
    mode: ComposeMode,
    thread?: MailThread,
    options?: { message?: MailMessage; text?: string; to?: string; cc?: string; subject?: string },
  ) => void
  /** Answers a thread without a window; it can be taken back like every letter. */
  answerAtOnce: (mode: ComposeMode, thread: MailThread, text: string) => Promise<void>
  /** Opens one that was begun before. Without a quote, it gets that of the mail it answers. */
  restoreCompose: (draft: ComposeDraft, draftId?: string, quote?: string) => void
  closeCompose: () => void
}

export const ComposeContext = createContext<ComposeState | undefined>(undefined)

export function useCompose(): ComposeState {
  const state = use(ComposeContext)
  if (!state) throw new Error('useCompose must be used within a ComposeHost')
  return state
}
