import { forgetExchanges } from './exchanges.ts'
import { forgetThreads } from './panelState.ts'

let owner: string | undefined

/**
 * Says whose chats this window holds. Whoever signs in after someone else finds none of theirs; called
 * before anything of a chat is drawn.
 */
export function keepChatsOf(userId: string | undefined): void {
  if (owner !== undefined && owner !== userId) {
    forgetExchanges()
    forgetThreads()
  }
  owner = userId
}
