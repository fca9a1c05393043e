/** The thread of one function: takes requests from the backend and sends their answers back. */
import { parentPort, workerData } from 'node:worker_threads'
import type { FunctionHost } from '#functions/_shared/host.ts'
import { answer, logFailure, refuseOutsider } from '#functions/_shared/reply.ts'
import { loadFunction } from './loadFunction.ts'
import { readCountryTable } from './readCountryTable.ts'
import { readFontFile } from './readFontFile.ts'
import type { FromThread, ThreadStart, ToThread } from './startFunctionThread.ts'

const { file, env } = workerData as ThreadStart
globalThis.readFontFile = readFontFile
globalThis.readCountryTable = readCountryTable
const handler = await loadFunction(file)
const send = (message: FromThread) => parentPort?.postMessage(message)

const running = new Map<number, AbortController>()
const mails = new Map<number, PromiseWithResolvers<boolean>>()
let lastMail = 0

const host: FunctionHost = {
  env: (name) => env[name],
  fetch,
  sendMail(mail) {
    const sent = Promise.withResolvers<boolean>()
    lastMail += 1
    mails.set(lastMail, sent)
    send({ type: 'mail', id: lastMail, mail })
    return sent.promise
  },
  finishLater: (work) => void logFailure(work),
}

// A forgotten promise of one request must not end the others.
process.on('unhandledRejection', (error) =>
  console.error('A function left a failure behind:', error),
)

parentPort?.on('message', (message: ToThread) => {
  if (message.type === 'ping') send({ type: 'pong' })
  else if (message.type === 'cancel') running.get(message.id)?.abort()
  else if (message.type === 'request') void respond(message)
  else {
    const sent = mails.get(message.id)
    mails.delete(message.id)
    if (message.error === undefined) sent?.resolve(message.sent)
    else sent?.reject(new Error(message.error))
  }
})

async function respond(message: ToThread & { type: 'request' }) {
  const { id, url, method, headers, body, isOutsider } = message
  const controller = new AbortController()
  running.set(id, controller)
  try {
    const request = new Request(url, { method, headers, body, signal: controller.signal })
    const response =
      isOutsider && !handler.forOutsiders ? refuseOutsider() : await answer(handler, request, host)
    send({ type: 'head', id, status: response.status, headers: [...response.headers] })
    for await (const chunk of response.body ?? []) send({ type: 'chunk', id, chunk })
    send({ type: 'end', id })
  } catch (error) {
    if (!controller.signal.aborted) console.error('A function broke off its answer:', error)
    send({ type: 'end', id, broken: true })
  } finally {
    running.delete(id)
  }
}
