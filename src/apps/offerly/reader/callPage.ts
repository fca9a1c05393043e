import { callOutside } from '#core/outside/callOutside.ts'

/** Tells of a visit. Nobody's reading is disturbed where that fails. */
export function callPage(body: object): void {
  callOutside('offerly-page', { body, isLast: true }).catch(() => {})
}
