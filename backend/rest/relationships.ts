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
  /** Names by which a request may choose it. */
  names: string[]
}

const pairsOf = (key: ForeignKey): [string, string][] =>
  key.columns.map((column, i) => [column, key.targetColumns[i] ?? ''])

const flip = (pairs: [string, string][]): [string, string][] => pairs.map(([a, b]) => [b, a])

const covers = (keys: string[][], columns: string[]) =>
  keys.some((key) => key.length > 0 && key.every((column) => columns.includes(column)))

function relationshipsOf({ relations, foreignKeys }: Catalogue, parent: Relation): Relationship[] {
  const found: Relationship[] = []
  for (const key of foreignKeys) {
    const names = [key.name, ...key.columns]
    const target = relations.get(key.to)
    if (key.from === parent.name && target) {
      found.push({ target, toOne: true, pairs: pairsOf(key), names })
    }
    const source = relations.get(key.from)
    if (key.to === parent.name && source) {
      const toOne = covers(source.uniqueKeys, key.columns)
      found.push({ target: source, toOne, pairs: flip(pairsOf(key)), names })
    }
  }
  return found
}

/** Tables whose unique key is made of the links to both sides, as a join table's is. */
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
        join.uniqueKeys.some((key) =>
          [...near.columns, ...far.columns].every((column) => key.includes(column)),
        ),
      )
      .map((far) => ({
        target,
        toOne: false,
        pairs: [],
        through: { table: join.name, parentPairs: flip(pairsOf(near)), targetPairs: pairsOf(far) },
        names: [join.name, near.name, far.name],
      }))
  })
}

/** The one relationship that a name and its hint mean; a request that fits none or several is refused. */
export function findRelationship(
  catalogue: Catalogue,
  parent: Relation,
  name: string,
  hint?: string,
): Relationship {
  const direct = relationshipsOf(catalogue, parent).filter(
    ({ target, toOne, pairs, names }) =>
      target.name === name ||
      names[0] === name ||
      (toOne && pairs.length > 0 && pairs.some(([column]) => column === name)),
  )
  const all = [...direct, ...joinedRelationships(catalogue, parent, name)]
  const hinted = hint
    ? all.filter(({ names, target }) => names.includes(hint) || target.name === hint)
    : all
  // A single column may lead to one record while others link back by it.
  const chosen = hint && hinted.length > 1 ? hinted.filter(({ toOne }) => toOne) : hinted
  if (chosen.length === 1 && chosen[0]) return chosen[0]
  if (chosen.length === 0) {
    const hintText = hint ? ` using the hint '${hint}'` : ''
    throw new RestError(
      400,
      'PGRST200',
      `Could not find a relationship between '${parent.name}' and '${name}' in the schema cache`,
      `Searched for a foreign key relationship between '${parent.name}' and '${name}'${hintText} in the schema 'public', but no matches were found.`,
    )
  }
  const ways = chosen.map(({ names }) => `'${name}!${names[0]}'`).join(', ')
  throw new RestError(
    300,
    'PGRST201',
    `Could not embed because more than one relationship was found for '${parent.name}' and '${name}'`,
    null,
    `Try changing '${name}' to one of the following: ${ways}. Find the desired relationship in the 'details' key.`,
  )
}
