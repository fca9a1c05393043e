import { badRequest } from './restError.ts'

/** Reads one text from the left. Names are not trusted here: the catalogue decides what exists. */
export class Reader {
  readonly text: string
  at = 0
  #depth = 0

  constructor(text: string) {
    this.text = text
  }

  get done() {
    return this.at >= this.text.length
  }

  peek(token: string) {
    return this.text.startsWith(token, this.at)
  }

  take(token: string): boolean {
    if (!this.peek(token)) return false
    this.at += token.length
    return true
  }

  expect(token: string) {
    if (!this.take(token)) this.fail(`expecting "${token}"`)
  }

  match(pattern: RegExp): string | undefined {
    const sticky = new RegExp(pattern, `${pattern.flags}y`)
    sticky.lastIndex = this.at
    const found = sticky.exec(this.text)?.[0]
    if (found) this.at += found.length
    return found
  }

  /** A name, plain or in double quotes. */
  name(): string {
    const name = this.peek('"')
      ? this.quoted()
      : this.match(/[\p{L}\p{N}_$ ]+(?:-(?!>)[\p{L}\p{N}_$ ]+)*/u)?.trim()
    if (!name || name.includes('\0')) this.fail('expecting a name')
    return name
  }

  quoted(): string {
    const found = this.match(/"(?:[^"\\]|\\.)*"/s) ?? this.fail('unexpected end of a quoted value')
    return found.slice(1, -1).replace(/\\(.)/gs, '$1')
  }

  /** Reads what stands in brackets, which nobody nests without end in earnest. */
  inside<T>(read: () => T): T {
    this.expect('(')
    this.#depth += 1
    if (this.#depth > 20) this.fail('nested too deeply')
    const inner = read()
    this.#depth -= 1
    this.expect(')')
    return inner
  }

  fail(reason: string): never {
    throw badRequest(`"failed to parse (${this.text})" (line 1, column ${this.at + 1})`, reason)
  }
}
