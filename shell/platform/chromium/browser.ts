import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable, Writable } from 'node:stream'

type Params = Record<string, unknown>
type Listener = (params: Params, sessionId?: string) => void

/** A running Chromium, steered over a pipe that no other program can reach. */
export interface Browser {
  send<Answer = Params>(method: string, params?: Params, sessionId?: string): Promise<Answer>
  on(method: string, listener: Listener): void
  /** Resolves when the program has ended. */
  exited: Promise<unknown>
}

export function startBrowser(executable: string, args: readonly string[]): Browser {
  const child = spawn(executable, ['--remote-debugging-pipe', ...args], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  })
  const [, , , input, output] = child.stdio as unknown as [0, 0, 0, Writable, Readable]
  const waiting = new Map<number, { done: (answer: never) => void; fail: (e: Error) => void }>()
  const listeners = new Map<string, Listener[]>()
  let hasEnded = false
  const exited = Promise.race([once(child, 'exit'), once(child, 'error')]).catch(() => {})
  exited.then(() => {
    hasEnded = true
    for (const { fail } of waiting.values()) fail(new Error('Chromium has ended'))
  })

  let rest = ''
  output.setEncoding('utf8').on('data', (text: string) => {
    const messages = (rest + text).split('\0')
    rest = messages.pop() ?? ''
    for (const message of messages) receive(JSON.parse(message))
  })
  // A pipe that breaks is the end of the program, which `exited` tells.
  for (const pipe of [input, output]) pipe.on('error', () => {})

  function receive(message: {
    id?: number
    result?: never
    error?: { message: string }
    method?: string
    params?: Params
    sessionId?: string
  }): void {
    if (message.id === undefined) {
      for (const listener of listeners.get(message.method ?? '') ?? []) {
        listener(message.params ?? {}, message.sessionId)
      }
      return
    }
    const caller = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.error) caller?.fail(new Error(message.error.message))
    else caller?.done(message.result as never)
  }

  let lastId = 0
  return {
    exited,
    async send(method, params = {}, sessionId) {
      if (hasEnded) throw new Error('Chromium has ended')
      lastId += 1
      const id = lastId
      input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      return new Promise((done, fail) => waiting.set(id, { done, fail }))
    },
    on(method, listener) {
      listeners.set(method, [...(listeners.get(method) ?? []), listener])
    },
  }
}
