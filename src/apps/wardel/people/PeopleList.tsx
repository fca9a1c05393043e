/*
 * Shows accounts in a searchable, paged table from which roles and passwords are changed. Search
 * text, role and offset are state of the list and together form the filter that both the query and
 * the export take. Role commands, for one row or a selection, ask for confirmation before they
 * reach the writes in people.ts, while a password is set through a dialog of its own. A change of
 * search or role has to put the offset back to 0, or a shorter result would be read from beyond
 * its end.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, KeyRound, SearchX, ShieldMinus, ShieldPlus } from 'lucide-react'
import { useDeferredValue, useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { Pager } from '../parts/Pager.tsx'
import {
  changeRole,
  changeRoles,
  concerned,
  exportPeople,
  type Person,
  peopleOf,
  peoplePerPage,
  setPassword,
} from './people.ts'

const columns: Column<Person>[] = [
  {
    id: 'name',
    header: 'Name',
    minWidth: 200,
    // The fallback uses || and not ??, so an empty display name gives way to the e-mail just as
    // null does.
    cell: ({ display_name, email, avatar_url }) => (
      <span className="flex items-center gap-2">
        <Avatar name={display_name || email || ''} src={avatar_url} className="size-6" />
        <span className="truncate">{display_name || email}</span>
      </span>
    ),
  },
  { id: 'email', header: 'E-mail', minWidth: 180, spare: 1, cell: ({ email }) => email },
  {
    id: 'role',
    header: 'Role',
    width: 130,
    // The role is either 'super_admin' or null, so its mere presence decides the badge.
    cell: ({ role }) =>
      role ? (
        <Badge tone="warning">Super Admin</Badge>
      ) : (
        <span className="text-muted-foreground">User</span>
      ),
  },
  {
    id: 'joined',
    header: 'Joined',
    width: 120,
    cell: ({ created_at }) => writeDate(created_at),
  },
]

/** Everyone with an account, and who of them looks after the system. */
export default function PeopleList() {
  const [search, setSearch] = useState('')
  const [role, setRole] = useState('')
  // Offset of the first row shown, not a page number: with 100 a page, the second page starts at
  // 100.
  const [from, setFrom] = useState(0)
  // The person whose password is being set; undefined keeps the dialog unmounted.
  const [passwordFor, setPasswordFor] = useState<Person>()
  const selection = useRowSelection()
  // Typing updates the field at once, while the filter follows with the deferred text, so the
  // table may lag behind a fast typist. The export uses this same filter and so matches what the
  // table asks for.
  const filter = { search: useDeferredValue(search), role, from }
  // Each filter has its own cache key, so a new page or search starts without data. Handing back
  // the previous result keeps the old rows and total in place until the new ones arrive.
  const query = useQuery({ ...peopleOf(filter), placeholderData: (before) => before })
  const total = query.data?.total ?? 0

  // Resolves to whether the change was agreed to. Taking the role away is the case marked as
  // destructive. The caller supplies the wording for whom, either a name or a count such as the
  // one from changeAll.
  const ask = (whom: string, isAdmin: boolean) =>
    confirm({
      title: isAdmin
        ? `Give ${whom} the role of super administrator?`
        : `Take the role from ${whom}?`,
      description: isAdmin
        ? 'It lets people change everything in this console, this role included.'
        : 'Accounts and workspaces stay as they are.',
      confirmLabel: isAdmin ? 'Promote' : 'Demote',
      destructive: !isAdmin,
    })
  // Changes one person's role after a confirmation; declining writes nothing.
  const appoint = async (person: Person, isAdmin: boolean) => {
    const name = person.display_name || person.email || 'this person'
    if (await ask(name, isAdmin)) await changeRole(person, isAdmin)
  }
  // Offers either demotion or promotion, depending on the role the row holds now, so one person
  // never sees both. The user id in each command id keeps the ids of different rows apart.
  const rowCommands = (person: Person): Command[] => [
    person.role
      ? {
          id: `user.demote.${person.user_id}`,
          label: 'Demote from Super Admin',
          icon: ShieldMinus,
          run: () => appoint(person, false),
        }
      : {
          id: `user.promote.${person.user_id}`,
          label: 'Promote to Super Admin',
          icon: ShieldPlus,
          run: () => appoint(person, true),
        },
    {
      id: `user.password.${person.user_id}`,
      label: 'Set password…',
      icon: KeyRound,
      run: () => setPasswordFor(person),
    },
  ]
  // Handles a selection that may mix admins and ordinary users. The question counts just those
  // whose role would change: of five selected with two admins, promoting asks about three.
  const changeAll = async (people: Person[], isAdmin: boolean) => {
    const { length } = concerned(people, isAdmin)
    // With nobody to change there is nothing to confirm, so the question is skipped and
    // changeRoles tells why nothing happens. Declining returns here, which leaves the selection as
    // it was.
    if (length > 0 && !(await ask(counted(length, 'user'), isAdmin))) return
    // The selection is cleared whether the write succeeds or fails, since finally runs in both
    // cases.
    await changeRoles(people, isAdmin).finally(selection.clear)
  }

  return (
    <>
      <Toolbar>
        <SearchField
          label="Search users"
          value={search}
          onValueChange={(text) => {
            setSearch(text)
            setFrom(0)
          }}
        />
        <Select
          aria-label="Role"
          className="w-40"
          value={role}
          onValueChange={(next) => {
            setRole(next)
            setFrom(0)
          }}
          options={[
            { value: '', label: 'All roles' },
            { value: 'super_admin', label: 'Super admins' },
            { value: 'user', label: 'Users' },
          ]}
        />
        <span className="text-muted-foreground">{query.data && counted(total, 'user')}</span>
        <Button
          variant="outline"
          className="ml-auto"
          disabled={!query.data}
          onClick={() => exportPeople(filter)}
        >
          <Download aria-hidden /> Export
        </Button>
      </Toolbar>
      <DataTable
        label="Users"
        columns={columns}
        rows={query.data?.people}
        query={query}
        fill
        rowId={({ user_id }) => user_id}
        rowCommands={rowCommands}
        selection={selection}
        selectionCommands={(people) => [
          {
            id: 'users.promote',
            label: 'Promote',
            icon: ShieldPlus,
            run: () => changeAll(people, true),
          },
          {
            id: 'users.demote',
            label: 'Demote',
            icon: ShieldMinus,
            run: () => changeAll(people, false),
          },
        ]}
        empty={<EmptyState icon={SearchX} title="No users found" />}
      />
      <Pager from={from} size={peoplePerPage} total={total} onChange={setFrom} />
      {passwordFor && (
        <PasswordDialog person={passwordFor} onClose={() => setPasswordFor(undefined)} />
      )}
    </>
  )
}

/**
 * Mounted only while a person is chosen, so the typed password is dropped on closing and the next
 * opening starts empty. The sole check made here is that the password isn't empty.
 */
function PasswordDialog({ person, onClose }: { person: Person; onClose: () => void }) {
  const [password, setNext] = useState('')
  return (
    <FormDialog
      size="sm"
      title="Set password"
      description={`${person.display_name || person.email} is signed out everywhere and hears of it by mail.`}
      canSubmit={password !== ''}
      onSubmit={async () => {
        // Awaited, so that the form's submit lasts until the write has settled and a rejection
        // reaches the form.
        await setPassword(person, password)
      }}
      onClose={onClose}
    >
      <Field label="New password" name="password">
        <Input
          type="password"
          autoComplete="new-password"
          value={password}
          onValueChange={setNext}
        />
      </Field>
    </FormDialog>
  )
}
