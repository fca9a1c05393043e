import { type Context, useContext } from 'react'

/** What a provider offers. Outside of it there is nothing to work with, and the message says why. */
export function useRequired<State>(context: Context<State | undefined>, message: string): State {
  const state = useContext(context)
  if (state === undefined) throw new Error(message)
  return state
}
