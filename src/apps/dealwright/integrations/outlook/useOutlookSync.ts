/*
 * Loads a workspace's Outlook connection with its last results and run log, and offers the actions
 * that change them. One row feeds most of it: settings, calendar conflicts and contact differences
 * are all read from the link, while the runs are a second query that waits for it. Actions go to
 * backend functions and, but for getAuthUrl, pass through write with the tables they change and
 * the messages to show. So a sync's conflicts reach the screens through the stored row and not
 * through the action's answer.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import type { BodyOf } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { isObject, type JsonObject, readList, readObject } from '#lib/read.ts'
import { callAction } from '../callAction.ts'

/**
 * Describes an entry of the stored calendar result. The cast in useOutlookSync asserts this shape
 * without checking it, so it has to follow what the backend writes.
 */
export interface CalendarConflict {
  dealwright_activity_id: string
  outlook: { title: string; description: string }
  dealwright: { title: string; description: string }
}

/**
 * One list drives the MergeField type, the keys of OutlookPerson and the order of the rows on the
 * merge screen, so a new field has to be added here.
 */
export const mergeFields = ['name', 'email', 'phone', 'company'] as const
export type MergeField = (typeof mergeFields)[number]
export type OutlookPerson = Record<MergeField | 'id', string>

/**
 * similarity is shown directly before a percent sign, so 87 reads as "87% match".
 */
export interface FuzzyMatch {
  outlook: OutlookPerson
  dealwright: OutlookPerson
  similarity: number
}

/**
 * Taken from the function's body type, so that a change there shows up here as a type error. The
 * list is optional in it, hence NonNullable before the element type is read.
 */
type Merge = NonNullable<BodyOf<'dealwright-outlook-contacts-sync'>['merges']>[number]
type Resolution = NonNullable<BodyOf<'dealwright-outlook-calendar-sync'>['resolutions']>[number]
type Interval = 'manual' | 'hourly' | 'daily'

/**
 * Disabled without a workspace id; the null in the key and the empty text in the filter only
 * satisfy the types then.
 */
const linkOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['dealwright-outlook', workspaceId ?? null],
    tables: ['dealwright_outlook', 'connected_accounts'],
    enabled: Boolean(workspaceId),
    // Expects one row at most and gives null for none. The fields of the joined account are spread
    // to the top, so callers read link.address and link.error rather than link.account.address.
    read: async (signal) => {
      const link = dataOf(
        await supabase
          .from('dealwright_outlook')
          .select(
            'settings, auto_sync_interval, calendar_result, contacts_result, account:connected_accounts(address, error)',
          )
          .eq('workspace_id', workspaceId ?? '')
          .abortSignal(signal)
          .maybeSingle(),
      )
      // Null, since a query has to answer something.
      return link && { ...link, ...link.account }
    },
  })
/** Somebody's own connection to Outlook; null where there is none. */
export const useOutlookLink = (workspaceId: string | undefined) => useQuery(linkOf(workspaceId))

/**
 * The newest 50 runs. The caller adds the condition under which they are loaded.
 */
const runsOf = (workspaceId: string) =>
  tableQuery({
    key: ['dealwright-outlook-runs', workspaceId],
    tables: ['dealwright_outlook_runs'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('dealwright_outlook_runs')
          .select()
          .eq('workspace_id', workspaceId)
          .order('created_at', { ascending: false })
          .limit(50)
          .abortSignal(signal),
      ),
  })

/**
 * A sync writes its result to the link row and an entry to the run log, so both count as changed.
 */
const afterSync = ['dealwright_outlook', 'dealwright_outlook_runs'] as const

/**
 * Binds all actions to one workspace. They are built on each call, so an effect that depends on
 * one of them can run again after a draw; the sign-in effect withstands this by taking the code
 * out of the address in the same pass.
 */
const actionsFor = (workspaceId: string) => ({
  // Changes nothing stored, so it bypasses write and its messages. An answer without a url becomes
  // an empty text.
  getAuthUrl: async (redirectUri: string): Promise<string> => {
    const answer = await callAction('dealwright-outlook-auth', 'url', { workspaceId, redirectUri })
    return answer.url ?? ''
  },
  // No workspace id is passed, only what the sign-in brought back. OAuth expects the redirectUri
  // to equal the one given to getAuthUrl, so both have to be built from the page address in the
  // same way.
  exchangeCode: (came: { code: string; state: string; redirectUri: string }) =>
    write({
      run: () => callAction('dealwright-outlook-auth', 'exchange', came),
      changes: ['dealwright_outlook', 'connected_accounts'],
      success: ({ address }) => `Connected with ${address}`,
      failure: 'Outlook could not be connected',
    }),
  disconnect: () =>
    write({
      run: () => callAction('dealwright-outlook-auth', 'disconnect', { workspaceId }),
      changes: ['dealwright_outlook', 'connected_accounts'],
      success: 'Outlook disconnected',
    }),
  syncCalendar: () =>
    write({
      run: () => callAction('dealwright-outlook-calendar-sync', 'sync', { workspaceId }),
      changes: [...afterSync, 'dealwright_activities'],
      // A missing count is written as 0: 3 created and no figure for updated gives "3 new, 0
      // changed".
      success: ({ counts }) =>
        `${counts?.events_created ?? 0} new, ${counts?.events_updated ?? 0} changed`,
      failure: 'The calendar could not be synced',
    }),
  resolveConflicts: (resolutions: Resolution[]) =>
    write({
      run: () =>
        callAction('dealwright-outlook-calendar-sync', 'resolve', { workspaceId, resolutions }),
      changes: [...afterSync, 'dealwright_activities'],
      success: 'Conflicts resolved',
      failure: 'The conflicts could not be resolved',
    }),
  // Names no contact table as changed, since comparing only stores what was found. Importing and
  // merging are separate actions.
  compareContacts: () =>
    write({
      run: () => callAction('dealwright-outlook-contacts-sync', 'compare', { workspaceId }),
      changes: afterSync,
      success: ({ new_contacts = [], fuzzy_matches = [] }) =>
        `${new_contacts.length} new, ${fuzzy_matches.length} similar`,
      failure: 'The contacts could not be compared',
    }),
  // The link counts as changed too, because the list of new contacts is read from its row.
  importContacts: (ids: string[]) =>
    write({
      run: () => callAction('dealwright-outlook-contacts-sync', 'import', { workspaceId, ids }),
      changes: ['dealwright_outlook', 'dealwright_contacts'],
      success: ({ imported }) => `${imported} contacts added`,
      failure: 'The contacts could not be added',
    }),
  mergeContacts: (merges: Merge[]) =>
    write({
      run: () => callAction('dealwright-outlook-contacts-sync', 'merge', { workspaceId, merges }),
      changes: ['dealwright_outlook', 'dealwright_contacts'],
      success: 'Contacts merged',
      failure: 'The contacts could not be merged',
    }),
  // Takes either the whole settings object or the interval, not a lone key within settings. {
  // auto_sync_interval: 'daily' } is spread beside workspaceId in the body.
  updateSettings: (change: { settings: JsonObject } | { auto_sync_interval: Interval }) =>
    write({
      run: () =>
        callAction('dealwright-outlook-auto-sync', 'settings', {
          workspaceId,
          ...change,
        } as BodyOf<'dealwright-outlook-auto-sync'>),
      changes: ['dealwright_outlook'],
      failure: 'The settings could not be saved',
    }),
})

/** Through which the Outlook screens read and act. */
export function useOutlookSync(workspaceId: string) {
  const link = useOutlookLink(workspaceId)
  // Overrides the enabled of the query, so without a connection no runs are asked for.
  const runs = useQuery({ ...runsOf(workspaceId), enabled: Boolean(link.data) })
  // While the link is loading or null, every field is undefined, and the readers below turn that
  // into empty objects and lists for the screens.
  const { settings, auto_sync_interval, calendar_result, contacts_result } = link.data ?? {}
  // Entries of new_contacts that aren't objects are dropped below, since the screen takes each one
  // apart by its fields.
  const contacts = readObject(contacts_result)
  return {
    link,
    status: { settings: readObject(settings), auto_sync_interval },
    lastCalendarResult: {
      conflicts: readList(readObject(calendar_result).conflicts) as unknown as CalendarConflict[],
    },
    contactsDiffData: {
      new_contacts: readList(contacts.new_contacts).filter(isObject) as unknown as OutlookPerson[],
      fuzzy_matches: readList(contacts.fuzzy_matches) as unknown as FuzzyMatch[],
    },
    syncLog: runs.data ?? [],
    isSyncLogLoading: runs.isLoading,
    ...actionsFor(workspaceId),
  }
}
/**
 * Derived from the hook, so a new action or field reaches the screens' props without a second
 * declaration.
 */
export type OutlookSyncState = ReturnType<typeof useOutlookSync>

export interface OutlookScreenProps {
  sync: OutlookSyncState
  onBack: () => void
}
