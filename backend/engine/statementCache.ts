import { type messages, type PGlite, protocol } from '@electric-sql/pglite'
import type { TextResult } from './engine.ts'

const { serialize } = protocol

interface Step {
  sql: string
  params: (string | null)[]
}

/**
 * Runs statements whose values are text, several in one go and as one transaction. PostgreSQL keeps
 * those it has seen ready, which spares the larger part of the work of a small query.
 */
export class StatementCache {
  readonly #pglite: PGlite
  /** Names by statement, the longest unused first. */
  readonly #names = new Map<string, string>()
  #lastName = 0

  constructor(pglite: PGlite) {
    this.#pglite = pglite
  }

  async run(steps: Step[]): Promise<TextResult> {
    const sent = steps.flatMap((step) => this.#messagesOf(step))
    try {
      const { messages } = await this.#pglite.execProtocol(
        Buffer.concat([...sent, serialize.sync()]),
        { syncToFs: false },
      )
      return lastResult(messages)
    } catch (error) {
      // Whatever goes wrong now, the first error is the one that tells.
      await this.#forget(steps.map(({ sql }) => sql)).catch(() => {})
      throw error
    }
  }

  #messagesOf({ sql, params }: Step): Uint8Array[] {
    const known = this.#names.get(sql)
    this.#lastName += known ? 0 : 1
    const name = known ?? `s${this.#lastName}`
    this.#names.delete(sql)
    this.#names.set(sql, name)
    return [
      ...(known ? [] : [...this.#makeRoom(), serialize.parse({ name, text: sql })]),
      serialize.bind({ statement: name, values: params }),
      serialize.execute({}),
    ]
  }

  #makeRoom(): Uint8Array[] {
    const [oldest] = this.#names
    if (this.#names.size <= 500 || !oldest) return []
    this.#names.delete(oldest[0])
    return [serialize.close({ type: 'S', name: oldest[1] })]
  }

  /** After an error nobody knows which of them were made ready. */
  async #forget(statements: string[]) {
    const names = statements.flatMap((sql) => this.#names.get(sql) ?? [])
    for (const sql of statements) this.#names.delete(sql)
    const closing = names.map((name) => serialize.close({ type: 'S', name }))
    await this.#pglite.execProtocol(Buffer.concat([...closing, serialize.sync()]))
  }
}

function lastResult(received: { name: string }[]): TextResult {
  const own = received.slice(received.findLastIndex(({ name }) => name === 'bindComplete'))
  const done = own.find(({ name }) => name === 'commandComplete') as
    | messages.CommandCompleteMessage
    | undefined
  if (!done) {
    const error = new Error('The database stopped in the middle of a statement.')
    throw Object.assign(error, { code: 'XX000', severity: 'PANIC' })
  }
  return {
    rows: own
      .filter(({ name }) => name === 'dataRow')
      .map((row) => (row as messages.DataRowMessage).fields),
    affectedRows: Number(/\d+$/.exec(done.text)?.[0] ?? 0),
  }
}
