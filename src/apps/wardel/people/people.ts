/*
 * Reads people through the database function wardel_people and changes their roles and passwords.
 * The same read serves the paged list, the lookup of ids by name and the CSV export, which differ
 * in filter and page size. Role changes for one person or many end in setRole, which works on the
 * user_roles table; a selection is first narrowed to those whose role would really change.
 * Passwords go through a server function instead, whose answer decides whether a warning follows.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import { writeCsv } from '#lib/csv.ts'
import { utcToday } from '#lib/day.ts'
import { exportWhole } from '../parts/exportWhole.ts'

/**
 * The shape that the result of wardel_people is cast to; nothing checks it at run time. A null
 * role means an ordinary user.
 */
export interface Person {
  user_id: string
  display_name: string | null
  username: string | null
  email: string | null
  avatar_url: string | null
  created_at: string
  role: 'super_admin' | null
}

/**
 * An empty role stands for all roles, and from counts rows to skip, starting at 0.
 */
interface PeopleFilter {
  search: string
  role: string
  from: number
}

/**
 * Shared by the query and the pager of the list; if the two differed, the pager's steps would skip
 * or repeat rows.
 */
export const peoplePerPage = 100

/**
 * An empty role spreads to nothing, so p_role is left out of the call altogether rather than sent
 * as an empty string.
 */
const read = async ({ search, role, from }: PeopleFilter, size: number) =>
  (await callDatabase('wardel_people', {
    p_search: search,
    ...(role && { p_role: role }),
    p_from: from,
    p_size: size,
  })) as unknown as { total: number; people: Person[] }

/** By whom, or about whom, something is looked for. */
export const peopleNamed = async (search: string): Promise<string[]> =>
  (await read({ search, role: '', from: 0 }, 50)).people.map(({ user_id }) => user_id)

/**
 * The whole filter is part of the key, so each combination of search, role and offset is cached
 * apart.
 */
export const peopleOf = (filter: PeopleFilter) =>
  tableQuery({
    key: ['wardel-people', filter],
    tables: ['profiles', 'user_roles'],
    read: () => read(filter, peoplePerPage),
  })

/** All of them or nobody: half a selection would look like a failure and still hold. */
const setRole = async (people: readonly Person[], isAdmin: boolean): Promise<void> => {
  // One statement covers all ids in either direction, which is what makes the change hold for
  // everyone or for nobody.
  const ids = people.map(({ user_id }) => user_id)
  const roles = supabase.from('user_roles')
  if (isAdmin) {
    const rows = ids.map((user_id) => ({ user_id, role: 'super_admin' }))
    // A person is matched by user and role together. Rows that exist already are skipped, so
    // promoting someone who became an admin in the meantime is no conflict.
    const onConflict = 'user_id,role'
    dataOf(await roles.upsert(rows, { onConflict, ignoreDuplicates: true }))
  } else dataOf(await roles.delete().eq('role', 'super_admin').in('user_id', ids))
}

/** Makes one person a super administrator, or takes the role away. */
export const changeRole = (person: Person, isAdmin: boolean) =>
  write<void>({
    run: () => setRole([person], isAdmin),
    changes: ['user_roles'],
    success: `${person.display_name || 'User'} ${isAdmin ? 'promoted to' : 'demoted from'} Super Admin`,
    failure: 'Failed to change role',
  })

/**
 * Keeps those whose present role differs from the wanted one. For isAdmin true, a null role gives
 * false !== true and stays, while an admin gives true !== true and drops out.
 */
export const concerned = (people: readonly Person[], isAdmin: boolean) =>
  people.filter(({ role }) => (role === 'super_admin') !== isAdmin)

/** The same for a selection; those that it changes nothing for are left alone. */
export async function changeRoles(people: readonly Person[], isAdmin: boolean): Promise<void> {
  const meant = concerned(people, isAdmin)
  // Tells the reason and returns before any write, so that no success message speaks of 0 users.
  if (meant.length === 0) {
    toast.info(
      isAdmin ? 'All selected users are already admins' : 'No admins in selection to demote',
    )
    return
  }
  await write<void>({
    run: () => setRole(meant, isAdmin),
    changes: ['user_roles'],
    success: isAdmin
      ? `Promoted ${meant.length} user(s) to admin`
      : `Demoted ${meant.length} user(s) from admin`,
    failure: 'Failed to change role',
  })
}

export async function setPassword(
  { user_id, display_name }: Person,
  password: string,
): Promise<void> {
  // The function's answer comes back through write. A false isTold means the password was changed
  // but no mail went out, hence a warning on top of the success message.
  const { isTold } = await write({
    run: () => callFunction('admin-set-password', { userId: user_id, password }),
    changes: ['admin_audit_log'],
    success: `Password updated for ${display_name || 'user'}`,
  })
  if (!isTold)
    toast.warning('No letter could be sent', {
      description: 'Tell them yourself of their new password.',
    })
}

/** Everyone whom the filter finds, not only the page on screen. */
export function exportPeople(filter: PeopleFilter): Promise<void> {
  const size = 5000
  return exportWhole<Person>({
    file: `users-export-${utcToday()}.csv`,
    // The number of rows read so far is the next offset: after 5000 rows, reading goes on from
    // 5000. It replaces the filter's own from, so an export started on page three still begins at
    // the first row.
    readOn: async ({ length: from }) => (await read({ ...filter, from }, size)).people,
    size,
    toCsv: peopleCsv,
    success: 'Users exported to CSV',
  })
}

/**
 * The day joined is taken in UTC: 2024-03-01T23:30:00-02:00 is written as 2024-03-02. A null role
 * is written as user, so the column is never blank.
 */
export const peopleCsv = (people: readonly Person[]): string =>
  writeCsv([
    ['name', 'username', 'user_id', 'role', 'joined'],
    ...people.map((person) => [
      person.display_name,
      person.username,
      person.user_id,
      person.role ?? 'user',
      new Date(person.created_at).toISOString().slice(0, 10),
    ]),
  ])
