/*
 * Turns SVG path text into a list of absolute commands, edits that list and writes it back as
 * text. parsePathData reduces relative, shorthand and arc commands to M, L, C, Q and Z, so that
 * the editing functions need to know only these. A command stores where it ends but not where it
 * starts, so edits that need the start look it up in the commands ahead. Edits return a new array
 * and leave the given one alone; removing or splitting shifts the indexes that follow.
 */
import type { Point } from '#lib/shapes/box.ts'

/** Move, straight line, cubic curve, quadratic curve, and the way back to the start. All points are absolute. */
export interface PathCommand {
  type: 'M' | 'L' | 'C' | 'Q' | 'Z'
  /**
   * The end point stands last, after any control points: M and L hold one point, Q two, C three
   * and Z none.
   */
  points: readonly Point[]
}

export interface PathControlPoint extends Point {
  /**
   * Together with pointIndex, this is the address by which movedPoint shifts the handle.
   */
  cmdIndex: number
  pointIndex: number
  /** What the handle is drawn attached to. */
  anchorX: number
  anchorY: number
}

/**
 * How many numbers one group of each letter takes. Z is absent because parsePathData deals with it
 * before looking here.
 */
const sizes: Record<string, number> = { M: 2, L: 2, H: 1, V: 1, C: 6, Q: 4, S: 4, T: 2, A: 7 }
/**
 * Numbers may touch one another: "1.5.5-2" gives 1.5, .5 and -2.
 */
const number = /[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/gi

/** The numbers of an arc, whose two flags may stand without a blank: "a5 5 0 0110 0". */
function arcNumbers(text: string): number[] {
  const found: number[] = []
  let rest = text
  while (true) {
    // The flags are the fourth and fifth of every seven numbers. In "5 5 0 0110 0" they read as 0
    // and 1, which leaves 10 and 0 as the end point.
    const isFlag = found.length % 7 === 3 || found.length % 7 === 4
    const next = (
      isFlag ? /^[\s,]*([01])/ : /^[^\d.+-]*([+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)/i
    ).exec(rest)
    if (!next) return found
    found.push(Number(next[1]))
    rest = rest.slice(next[0].length)
  }
}

/**
 * The point on the opposite side of the centre, equally far away: 8 6 around 10 10 becomes 12 14.
 */
const mirrored = (at: Point, point: Point): Point => ({
  x: 2 * at.x - point.x,
  y: 2 * at.y - point.y,
})

/** Any path data as a list of a few kinds. What can't be read is left out. */
export function parsePathData(text: string): PathCommand[] {
  const commands: PathCommand[] = []
  let current: Point = { x: 0, y: 0 }
  let start = current
  const add = (type: PathCommand['type'], ...points: Point[]) => {
    commands.push({ type, points })
    current = points.at(-1) ?? current
  }
  // The letter e is not among the commands, so an exponent as in "1e-5" stays with its number.
  for (const [, letter, rest] of text.matchAll(/([MLHVCQSTAZ])([^MLHVCQSTAZ]*)/gi)) {
    const kind = letter!.toUpperCase()
    if (kind === 'Z') {
      add('Z')
      // Z carries no point, so add leaves current alone, and it has to be set back to the start of
      // the subpath here.
      current = start
      continue
    }
    const numbers = kind === 'A' ? arcNumbers(rest!) : (rest!.match(number) ?? []).map(Number)
    const size = sizes[kind]!
    // One letter may serve several groups. Numbers too few for a whole group are dropped: "L 1 2
    // 3" gives a single line to 1 2.
    for (let at = 0; at + size <= numbers.length; at += size) {
      const group = numbers.slice(at, at + size)
      // A small letter counts from where the previous group ended, so this is taken anew for each
      // group: "l 10 0 10 0" from the origin goes to 10 0 and then to 20 0.
      const from = letter === kind ? { x: 0, y: 0 } : current
      const point = (i: number): Point => ({ x: group[i]! + from.x, y: group[i + 1]! + from.y })
      const last = commands.at(-1)
      switch (kind) {
        case 'M':
          // Further pairs after an M are lines, and only the first pair sets the start to which Z
          // returns.
          add(at ? 'L' : 'M', point(0))
          if (!at) start = current
          break
        case 'L':
          add('L', point(0))
          break
        case 'H':
          add('L', { x: group[0]! + from.x, y: current.y })
          break
        case 'V':
          add('L', { x: current.x, y: group[0]! + from.y })
          break
        case 'C':
          add('C', point(0), point(2), point(4))
          break
        case 'Q':
          add('Q', point(0), point(2))
          break
        case 'S':
          // The first control point mirrors the second one of the curve before. Without a cubic
          // curve before it, it falls on the current point.
          add(
            'C',
            last?.type === 'C' ? mirrored(current, last.points[1]!) : current,
            point(0),
            point(2),
          )
          break
        case 'T':
          // As T is stored as a Q with its computed control point, a run of T keeps mirroring from
          // one to the next.
          add('Q', last?.type === 'Q' ? mirrored(current, last.points[0]!) : current, point(0))
          break
        default:
          // An arc becomes a straight line to its end, the sixth and seventh numbers of its group.
          add('L', point(5))
      }
    }
  }
  return commands
}

export const serializePathCommands = (commands: readonly PathCommand[]): string =>
  commands
    .map(({ type, points }) => type + points.map(({ x, y }) => `${x} ${y}`).join(' '))
    .join(' ')

/** The handles of the curves. */
export const pathControlPoints = (commands: readonly PathCommand[]): PathControlPoint[] =>
  commands.flatMap(({ points }, cmdIndex) => {
    const anchor = points.at(-1)
    // Z has no points, so nothing is mapped and its missing anchor is never read.
    return points.slice(0, -1).map(({ x, y }, pointIndex) => ({
      cmdIndex,
      pointIndex,
      x,
      y,
      anchorX: anchor!.x,
      anchorY: anchor!.y,
    }))
  })

/** The points on the path itself. */
export const pathAnchors = (commands: readonly PathCommand[]): (Point & { cmdIndex: number })[] =>
  commands.flatMap(({ points }, cmdIndex) => {
    const point = points.at(-1)
    return point ? [{ cmdIndex, ...point }] : []
  })

/**
 * A segment starts at the end of the nearest earlier command that has points, or at the origin if
 * there is none.
 */
const before = (commands: readonly PathCommand[], index: number): Point =>
  commands
    .slice(0, index)
    .findLast(({ points }) => points.length > 0)
    ?.points.at(-1) ?? { x: 0, y: 0 }

const between = (a: Point, b: Point, share: number): Point => ({
  x: a.x + (b.x - a.x) * share,
  y: a.y + (b.y - a.y) * share,
})

export function convertLineToCurve(commands: readonly PathCommand[], index: number): PathCommand[] {
  // Control points at one and two thirds keep the curve on the straight line: from 0 to 30 they
  // lie at 10 and 20.
  const [from, to] = [before(commands, index), commands[index]!.points[0]!]
  return commands.with(index, {
    type: 'C',
    points: [between(from, to, 1 / 3), between(from, to, 2 / 3), to],
  })
}

export const convertCurveToLine = (
  commands: readonly PathCommand[],
  index: number,
): PathCommand[] => commands.with(index, { type: 'L', points: commands[index]!.points.slice(-1) })

/** The neighbours are joined by the segment that led on. Without its start, a path begins at the next point. */
export function removePathPoint(commands: readonly PathCommand[], index: number): PathCommand[] {
  const next = commands[index + 1]
  // When the leading M goes, the command after it becomes the new M at its own end point, so the
  // path still begins with a move.
  if (commands[index]?.type !== 'M' || !next?.points.length) return commands.toSpliced(index, 1)
  return commands.toSpliced(index, 2, { type: 'M', points: next.points.slice(-1) })
}

/** Puts a point into the middle of a segment, which goes on looking as it did. */
export function splitPathSegment(commands: readonly PathCommand[], index: number): PathCommand[] {
  const { type, points } = commands[index]!
  const from = before(commands, index)
  if (type === 'L') {
    return commands.toSpliced(
      index,
      1,
      { type, points: [between(from, points[0]!, 0.5)] },
      { type, points },
    )
  }
  if (type !== 'C' && type !== 'Q') return [...commands]
  // A quadratic curve is first written as a cubic one, its control points two thirds of the way
  // from each end to the single one. With 0, 30 and 60 these are 20 and 40.
  const [a, b, end] =
    type === 'C'
      ? (points as [Point, Point, Point])
      : [between(from, points[0]!, 2 / 3), between(points[1]!, points[0]!, 2 / 3), points[1]!]
  // Repeated halving splits the curve at its middle without changing its form. For 0, 0, 100, 100
  // the first halves are 0, 50 and 100, the next 25 and 75, and the new point lies at 50.
  const [ab, bc, cd] = [between(from, a, 0.5), between(a, b, 0.5), between(b, end, 0.5)]
  const [abc, bcd] = [between(ab, bc, 0.5), between(bc, cd, 0.5)]
  return commands.toSpliced(
    index,
    1,
    { type: 'C', points: [ab, abc, between(abc, bcd, 0.5)] },
    { type: 'C', points: [bcd, cd, end] },
  )
}

/** The curve that follows leaves a point in the direction in which this one arrives. */
export function mirrorControlPoints(
  commands: readonly PathCommand[],
  index: number,
): PathCommand[] {
  const [one, next] = [commands[index], commands[index + 1]]
  if (one?.type !== 'C' || next?.type !== 'C') return [...commands]
  const [, into, at] = one.points as [Point, Point, Point]
  // The outgoing handle also takes over the length of the incoming one, not just its direction.
  return commands.with(index + 1, { type: 'C', points: next.points.with(0, mirrored(at, into)) })
}

export const movedPoint = (
  commands: readonly PathCommand[],
  cmdIndex: number,
  pointIndex: number,
  dx: number,
  dy: number,
): PathCommand[] => {
  const command = commands[cmdIndex]!
  const { x, y } = command.points[pointIndex]!
  return commands.with(cmdIndex, {
    ...command,
    points: command.points.with(pointIndex, { x: x + dx, y: y + dy }),
  })
}
