/*
 * Sends a body to `daymark-page`; the answer's type is the caller's claim, unchecked here.
 */
import { callOutside } from '#core/outside/callOutside.ts'

export const callBooking = <Answer>(body: object): Promise<Answer> =>
  callOutside<Answer>('daymark-page', { body })
