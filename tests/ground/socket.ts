import { callerOfToken } from '../../backend/callers.ts'
import type { BackendContext } from '../../backend/context.ts'
import { hubOf } from '../../backend/realtime/hub.ts'

/** A WebSocket class for the client library that reaches a backend in this process, without a port. */
export function socketTo(context: BackendContext) {
  return class {
    readonly CONNECTING = 0
    readonly OPEN = 1
    readonly CLOSING = 2
    readonly CLOSED = 3
    readonly protocol = ''
    readonly url: string
    readyState = 0
    binaryType = 'arraybuffer'
    onopen: ((event: Event) => void) | null = null
    onmessage: ((event: MessageEvent) => void) | null = null
    onclose: ((event: CloseEvent) => void) | null = null
    onerror: ((event: Event) => void) | null = null
    #connection?: ReturnType<ReturnType<typeof hubOf>['connect']>

    constructor(address: string | URL) {
      this.url = String(address)
      void this.#open()
    }

    async #open() {
      const key = new URL(this.url).searchParams.get('apikey') ?? ''
      const visitor = await callerOfToken(key, context)
      this.#connection = hubOf(context).connect(
        {
          send: (data) =>
            this.#tell('onmessage', {
              data: typeof data === 'string' ? data : new Uint8Array(data).buffer,
            }),
          close: (code, reason) => this.close(code, reason),
        },
        visitor,
      )
      this.readyState = this.OPEN
      this.#tell('onopen', {})
    }

    #tell(name: 'onopen' | 'onmessage' | 'onclose', event: object) {
      setImmediate(() => this[name]?.(event as never))
    }

    send(data: string | ArrayBuffer) {
      this.#connection?.receive(typeof data === 'string' ? data : new Uint8Array(data))
    }

    close(code = 1000, reason = '') {
      if (this.readyState === this.CLOSED) return
      this.readyState = this.CLOSED
      this.#connection?.gone()
      this.#tell('onclose', { code, reason, wasClean: true })
    }

    addEventListener() {}
    removeEventListener() {}
  }
}
