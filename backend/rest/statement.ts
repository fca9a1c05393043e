/** A statement in the making. Values become parameters; names are quoted. */
export class Statement {
  readonly params: unknown[] = []
  #aliases = 0

  /** A value, sent as text and read as the type that the catalogue gives. */
  value(text: string, type = 'text'): string {
    this.params.push(text)
    return type === 'text'
      ? `$${this.params.length}::text`
      : `cast($${this.params.length}::text as ${type})`
  }

  values(texts: string[], type: string): string {
    this.params.push(texts)
    return `cast($${this.params.length}::text[] as ${type}[])`
  }

  /** A short name for one more use of a table. */
  alias(): string {
    this.#aliases += 1
    return `t${this.#aliases}`
  }
}

export const quoted = (name: string): string => `"${name.replaceAll('"', '""')}"`
