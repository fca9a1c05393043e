import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'

/** Aborts when the caller has left, of which a host tells by the request or by the response. */
export function stopWith(request: Request): AbortController {
  const stopping = new AbortController()
  if (request.signal.aborted) stopping.abort()
  request.signal.addEventListener('abort', () => stopping.abort())
  return stopping
}

/**
 * Answers with values as they come, each as a line of JSON. A failure is the last of them. The work goes
 * on after the caller has left, so that it can note how far it came.
 */
export function streamLines<Line extends object>(
  host: FunctionHost,
  stopping: AbortController,
  work: (send: (line: Line) => void) => Promise<void>,
): Response {
  const encoder = new TextEncoder()
  const body = new ReadableStream<Uint8Array>({
    start(stream) {
      let isOpen = true
      stopping.signal.addEventListener('abort', () => {
        isOpen = false
      })
      const send = (line: object) => {
        if (isOpen) stream.enqueue(encoder.encode(`${JSON.stringify(line)}\n`))
      }
      const run = async () => {
        try {
          await work(send)
        } catch (error) {
          if (!(error instanceof Refusal)) console.error('A function broke off its answer:', error)
          const { code, message } =
            error instanceof Refusal
              ? error
              : { code: 'server_error', message: 'Something went wrong on the server.' }
          send({ type: 'error', error: code, detail: message })
        }
        try {
          stream.close()
        } catch {
          // The caller closed it.
        }
      }
      host.finishLater(run())
    },
    cancel: () => stopping.abort(),
  })
  return new Response(body, {
    headers: { 'content-type': 'application/x-ndjson', 'cache-control': 'no-store' },
  })
}
