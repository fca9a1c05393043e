import { Worker } from 'node:worker_threads'
import type { Mail } from '#functions/_shared/mail/mail.ts'

export interface ThreadOptions {
  file: string
  env: Record<string, string | undefined>
  sendMail: (mail: Mail) => Promise<boolean>
  /** How long an answer may take to begin, and to go on. */
  answerWithin?: number
  /** A thread that shows no sign of life for this long, as in an endless loop, is ended. */
  silentFor?: number
}

export type ThreadStart = Pick<ThreadOptions, 'file' | 'env'>
export type ToThread =
  | { type: 'ping' }
  | { type: 'cancel'; id: number }
  | { type: 'mailed'; id: number; sent: boolean; error?: string }
  | {
      type: 'request'
      id: number
      url: string
      method: string
      headers: [string, string][]
      body: ArrayBuffer | undefined
      isOutsider: boolean
    }
export type FromThread =
  | { type: 'pong' }
  | { type: 'mail'; id: number; mail: Mail }
  | { type: 'head'; id: number; status: number; headers: [string, string][] }
  | { type: 'chunk'; id: number; chunk: Uint8Array }
  | { type: 'end'; id: number; broken?: boolean }

interface Call {
  answer: (response: Response) => void
  /** Where the body goes once the answer has begun. */
  body?: ReadableStreamDefaultController<Uint8Array>
  timer: NodeJS.Timeout
}

const idleFor = 60_000
const withoutBody = [204, 205, 304]

export type FunctionThread = ReturnType<typeof startFunctionThread>

export function startFunctionThread({
  file,
  env,
  sendMail,
  answerWithin = 150_000,
  silentFor = 20_000,
}: ThreadOptions) {
  const worker = new Worker(new URL('./functionWorker.ts', import.meta.url), {
    workerData: { file, env } satisfies ThreadStart,
    resourceLimits: { maxOldGenerationSizeMb: 1024 },
  })
  const send = (message: ToThread) => worker.postMessage(message)
  const calls = new Map<number, Call>()
  let lastId = 0
  let alive = true
  let idle: NodeJS.Timeout | undefined

  const watch = setInterval(() => {
    if (calls.size === 0) return
    if (!alive) return void end()
    alive = false
    send({ type: 'ping' })
  }, silentFor).unref()

  // Settled before the thread is gone, so that the next caller gets a new one.
  const ended = Promise.withResolvers<void>()
  const end = () => {
    ended.resolve()
    return worker.terminate()
  }
  worker.on('error', (error) => console.error(`The function ${file} crashed:`, error))
  worker.on('exit', () => {
    ended.resolve()
    clearInterval(watch)
    for (const id of calls.keys()) fail(id, 500, 'server_error', 'The function stopped working.')
    clearTimeout(idle)
  })

  function take(id: number): Call | undefined {
    const call = calls.get(id)
    clearTimeout(call?.timer)
    calls.delete(id)
    if (calls.size === 0) idle = setTimeout(end, idleFor).unref()
    return call
  }

  function fail(id: number, status: number, error: string, detail: string): void {
    const call = take(id)
    if (call?.body) call.body.error(new Error(detail))
    else call?.answer(Response.json({ error, detail }, { status }))
  }

  function giveUp(id: number): void {
    send({ type: 'cancel', id })
    fail(id, 504, 'timeout', 'The function took too long to answer.')
  }

  /** The caller has left: nobody waits for an answer, and none is missed. */
  function leave(id: number): void {
    const call = take(id)
    send({ type: 'cancel', id })
    if (call?.body) call.body.close()
    else call?.answer(new Response(null, { status: 499 }))
  }

  worker.on('message', (message: FromThread) => {
    alive = true
    if (message.type === 'pong') return
    if (message.type === 'mail') return void deliver(message.id, message.mail)

    const call = calls.get(message.id)
    if (!call) return
    call.timer.refresh()
    if (message.type === 'head') {
      const { id, status, headers } = message
      const body = new ReadableStream<Uint8Array>({
        start: (controller) => {
          call.body = controller
        },
        cancel: () => {
          take(id)
          send({ type: 'cancel', id })
        },
      })
      call.answer(new Response(withoutBody.includes(status) ? null : body, { status, headers }))
    } else if (message.type === 'chunk') {
      call.body?.enqueue(message.chunk)
    } else if (message.broken) {
      fail(message.id, 500, 'server_error', 'The function broke off its answer.')
    } else {
      take(message.id)?.body?.close()
    }
  })

  async function deliver(id: number, mail: Mail): Promise<void> {
    try {
      send({ type: 'mailed', id, sent: await sendMail(mail) })
    } catch (error) {
      send({ type: 'mailed', id, sent: false, error: String(error) })
    }
  }

  return {
    ended: ended.promise,
    run(request: Request, body: ArrayBuffer, isOutsider = false): Promise<Response> {
      clearTimeout(idle)
      lastId += 1
      const id = lastId
      return new Promise((answer) => {
        calls.set(id, { answer, timer: setTimeout(() => giveUp(id), answerWithin) })
        request.signal.addEventListener('abort', () => calls.has(id) && leave(id))
        send({
          type: 'request',
          id,
          url: request.url,
          method: request.method,
          headers: [...request.headers],
          body: body.byteLength > 0 ? body : undefined,
          isOutsider,
        })
      })
    },
    close: end,
  }
}
