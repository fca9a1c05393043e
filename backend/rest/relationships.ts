import type { Catalogue, ForeignKey, Relation } from './catalogue.ts'
import { RestError } from './restError.ts'

/** How the rows of one table belong to those of another. */
export interface Relationship {
  target: Relation
  toOne: boolean
  /** Pairs of columns: of the parent, of the target. Through a join table, the pairs on either side of it. */
  pairs: [parent: string, target: string][]
  through?: {
    table: string
    parentPairs: [parent: string, join: string][]
    targetPairs: [join: string, target: string][]
  }
  /** The foreign keys that make it, and whether the parent is the one that holds them. */
  keys: ForeignKey[]
  isOwn: boolean
}

const pairsOf = (key: ForeignKey): [string, string][] =>
  key.columns.map((column, i) => [column, key.targetColumns[i] ?? ''])

const flip = (pairs: [string, string][]): [string, string][] => pairs.map(([a, b]) => [b, a])

function directRelationships(
  { relations, foreignKeys }: Catalogue,
  parent: Relation,
): Relationship[] {
  const found: Relationship[] = []
  for (const key of foreignKeys) {
    const target = relations.get(key.to)
    if (key.from === parent.name && target) {
      found.push({ target, toOne: true, pairs: pairsOf(key), keys: [key], isOwn: true })
    }
    const source = relations.get(key.from)
    if (key.to === parent.name && source) {
      const toOne = source.uniqueKeys.some((unique) =>
        unique.every((column) => key.columns.includes(column)),
      )
      found.push({ target: source, toOne, pairs: flip(pairsOf(key)), keys: [key], isOwn: false })
    }
  }
  return found
}

/** Tables whose primary key is made of the links to both sides. */
function joinedRelationships(
  { relations, foreignKeys }: Catalogue,
  parent: Relation,
  name: string,
): Relationship[] {
  const target = relations.get(name)
  if (!target) return []
  return foreignKeys.flatMap((near) => {
    const join = relations.get(near.from)
    if (near.to !== parent.name || !join) return []
    return foreignKeys
      .filter((far) => far !== near && far.from === near.from && far.to === name)
      .filter((far) =>
        [...near.columns, ...far.columns].every((column) => join.primaryKey.includes(column)),
      )
      .map((far) => ({
        target,
        toOne: false,
        pairs: [],
        through: { table: join.name, parentPairs: flip(pairsOf(near)), targetPairs: pairsOf(far) },
        keys: [near, far],
        isOwn: false,
      }))
  })
}

/** A column may be part of several keys; the one that it makes alone is meant first. */
function byColumn(candidates: Relationship[], column: string): Relationship[] {
  const alone = candidates.filter(({ keys }) => keys.some(({ columns }) => `${columns}` === column))
  return alone.length > 0 ? alone : candidates
}

function candidatesFor(
  catalogue: Catalogue,
  parent: Relation,
  name: string,
  hint?: string,
): Relationship[] {
  const direct = directRelationships(catalogue, parent)
  const named = catalogue.relations.has(name)
    ? [
        ...direct.filter(({ target }) => target.name === name),
        ...joinedRelationships(catalogue, parent, name),
      ]
    : byColumn(
        direct.filter(
          ({ keys: [key], isOwn }) => key?.name === name || (isOwn && key?.columns.includes(name)),
        ),
        name,
      )
  if (!hint) {
    // Of a table's link to itself, the rows that point here are meant.
    return name === parent.name ? named.filter(({ isOwn }) => !isOwn) : named
  }
  const hinted = named.filter(
    ({ keys, through, target }) =>
      through?.table === hint ||
      target.name === hint ||
      keys.some((key) => key.name === hint || key.columns.includes(hint)),
  )
  const closest = byColumn(hinted, hint)
  return closest.length > 1 && name === parent.name ? closest.filter(({ isOwn }) => isOwn) : closest
}

/** The one relationship that a name and its hint mean; a request that fits none or several is refused. */
export function findRelationship(
  catalogue: Catalogue,
  parent: Relation,
  name: string,
  hint?: string,
): Relationship {
  const [found, ...others] = candidatesFor(catalogue, parent, name, hint)
  if (!found) {
    const hintText = hint ? ` using the hint '${hint}'` : ''
    throw new RestError(
      400,
      'PGRST200',
      `Could not find a relationship between '${parent.name}' and '${name}' in the schema cache`,
      `Searched for a foreign key relationship between '${parent.name}' and '${name}'${hintText} in the schema 'public', but no matches were found.`,
    )
  }
  if (others.length === 0) return found
  const ways = [found, ...others].map(({ keys: [key] }) => `'${name}!${key?.name}'`).join(', ')
  throw new RestError(
    300,
    'PGRST201',
    `Could not embed because more than one relationship was found for '${parent.name}' and '${name}'`,
    null,
    `Try changing '${name}' to one of the following: ${ways}.`,
  )
}
