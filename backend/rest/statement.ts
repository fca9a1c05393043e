import { quoted } from '../engine/engine.ts'

/** A statement in the making. Values become parameters; names are quoted. */
export class Statement {
  readonly params: string[] = []
  /** The columns that are read of each table, by its alias. */
  readonly #read = new Map<string, Set<string>>()

  /** A value as it was sent, to be read as the type that the catalogue gives. */
  value(text: string, type = 'text'): string {
    this.params.push(text)
    return `$${this.params.length}::${type}`
  }

  values(texts: string[], type: string): string {
    const items = texts.map((text) => `"${text.replace(/["\\]/g, '\\$&')}"`)
    return this.value(`{${items.join(',')}}`, `${type}[]`)
  }

  /** A short name for one more use of a table. */
  alias(): string {
    const alias = `t${this.#read.size + 1}`
    this.#read.set(alias, new Set())
    return alias
  }

  /** A column of the table with this alias; "*" stands for all of them. */
  column(alias: string, name: string): string {
    const column = name === '*' ? name : quoted(name)
    this.#read.get(alias)?.add(column)
    return `${alias}.${column}`
  }

  columnsOf(alias: string): string[] {
    const columns = this.#read.get(alias) ?? []
    return new Set(columns).has('*') ? ['*'] : [...columns]
  }
}
