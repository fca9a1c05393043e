import { useEffect } from 'react'
import { type AnnouncedTable, supabase } from './client.ts'
import { refreshTables } from './queries.ts'

/** Rows of a table that somebody looks at: those with this value in this column. */
interface Watched {
  table: AnnouncedTable
  column: string
  value: string
  /** How many parts of the screen show them. */
  users: number
  isHeardUnseen?: boolean
  channel?: Channel
}

interface Channel {
  rows: readonly Watched[]
  isOpen: boolean
  close: () => void
}

const watched = new Map<string, Watched>()
let newcomers: Watched[] = []

/** The lists of a screen come within this time, and share one channel: a page may have a hundred. */
const arrival = 100
/** What the next screen shows as well is listened to without a break. */
const farewell = 2000

/**
 * Keeps what is on screen in step with other people's changes: every change of a row with this value refreshes the
 * queries that read its table. `useList` of any records does so by itself; this is for what a screen reads otherwise.
 */
export function useLiveRows(
  tables: readonly AnnouncedTable[],
  column: string,
  value: string | null | undefined,
  /** Also in a window that nobody looks at: for what the desktop tells. */
  isHeardUnseen = false,
) {
  const names = tables.join()
  useEffect(() => {
    if (!value || !names) return
    const rows = names.split(',').map((table) => watch(table as AnnouncedTable, column, value))
    if (isHeardUnseen) for (const each of rows) each.isHeardUnseen = true
    return () => rows.forEach(leave)
  }, [names, column, value, isHeardUnseen])
}

function watch(table: AnnouncedTable, column: string, value: string): Watched {
  const key = [table, column, value].join()
  let rows = watched.get(key)
  if (!rows) {
    rows = { table, column, value, users: 0 }
    watched.set(key, rows)
    if (newcomers.length === 0) setTimeout(listen, arrival)
    newcomers.push(rows)
  }
  rows.users += 1
  return rows
}

const isLeft = ({ users }: Watched) => users === 0
const forget = ({ table, column, value }: Watched) => watched.delete([table, column, value].join())

/** A channel stays as long as one of its lists is on screen. */
function leave(rows: Watched) {
  rows.users -= 1
  const { channel } = rows
  if (channel?.rows.every(isLeft)) setTimeout(() => end(channel), farewell)
}

function end(channel: Channel) {
  if (!channel.isOpen || !channel.rows.every(isLeft)) return
  channel.isOpen = false
  channel.rows.forEach(forget)
  channel.close()
}

function listen() {
  document.addEventListener('visibilitychange', look)
  newcomers.filter(isLeft).forEach(forget)
  const rows = newcomers.filter((each) => !isLeft(each))
  newcomers = []
  if (rows.length === 0) return
  const live = supabase.channel(`rows-${crypto.randomUUID()}`)
  for (const each of rows) {
    const { table, column, value } = each
    // What has changed is read anew, so a document needn't come along with each of its changes.
    const wish = { schema: 'public', table, filter: `${column}=eq.${value}`, select: [column] }
    live.on('postgres_changes', { event: '*', ...wish }, () => {
      if (isLeft(each)) return
      if (document.hidden && !each.isHeardUnseen) unseen.add(table)
      else refreshSoon([table])
    })
  }
  live.subscribe((status) => {
    // What happened before, since the lists were read or while the connection was lost, was told to nobody.
    if (status === 'SUBSCRIBED')
      refreshSoon(rows.filter((each) => !isLeft(each)).map(({ table }) => table))
  })
  const channel = { rows, isOpen: true, close: () => void supabase.removeChannel(live) }
  for (const each of rows) each.channel = channel
}

/**
 * What changed while nobody looked at this window. It is read once somebody does: of fifteen people who have a list
 * open, few see it at that moment.
 */
const unseen = new Set<AnnouncedTable>()

function look() {
  if (document.hidden) return
  refreshSoon([...unseen])
  unseen.clear()
}

const longestRest = 3000
const changed = new Set<AnnouncedTable>()
let timer: ReturnType<typeof setTimeout> | undefined
let rested = 0

/** Changes that come together refresh once. */
function refreshSoon(tables: readonly AnnouncedTable[]) {
  for (const table of tables) changed.add(table)
  if (changed.size === 0 || timer) return
  timer = setTimeout(refresh, Math.max(150, rested - performance.now()))
}

async function refresh() {
  const tables = [...changed]
  changed.clear()
  const begun = performance.now()
  await refreshTables(tables)
  // While thousands of rows come in, reading a long list after each would take all the time. Where only the
  // connection is slow, people still hear of each other soon.
  rested = performance.now() + Math.min(4 * (performance.now() - begun), longestRest)
  timer = undefined
  refreshSoon([])
}
