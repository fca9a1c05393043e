/*
 * Shows the person named by the address of the frame, as far as the viewer may see them.
 * Colleagues get the head alone; HR and the person themselves get WholePersonView, which reads the
 * whole record too. There, one list of commands feeds both the registered commands and the buttons
 * in the head, and each command's available flag holds the rule for who may use it and when.
 * Commands either act at once, ask for confirmation first, or open one of four dialogs.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarCheck, CalendarX, Coins, Mail, Pencil, Trash2, Undo2, UserX } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { UnsentInvitation } from '#core/workspaces/people/UnsentInvitation.tsx'
import {
  comeBack,
  hasLeft,
  nameOf,
  type Person,
  personOf,
  removePerson,
  takeReturnBack,
  type WholePerson,
} from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { EarlierTimes } from './EarlierTimes.tsx'
import { EditPersonDialog } from './EditPersonDialog.tsx'
import { inviteEmployee } from './InviteEmployee.tsx'
import { LeaveDialog } from './LeaveDialog.tsx'
import { OpenAccount } from './OpenAccount.tsx'
import { PersonHead } from './PersonHead.tsx'
import { PersonParticulars } from './PersonParticulars.tsx'
import { PersonRecords } from './PersonRecords.tsx'
import { ReturnDialog } from './ReturnDialog.tsx'
import { SalaryDialog } from './SalaryDialog.tsx'
import { SalaryHistory } from './SalaryHistory.tsx'
import { UnpaidDays } from './UnpaidDays.tsx'

/** Somebody as the caller may see them: colleagues look them up, HR keeps all of it here. */
export default function PersonPage() {
  const { detail: id } = useFrame()
  const { directory, byId, me } = useCrew()
  // Undefined for an id the directory does not know. It is judged inside the query view, so the
  // empty state does not stand for a directory that is still loading.
  const person = byId.get(id)
  const seesAll = me.is_hr || me.person_ids.includes(id)
  return (
    <QueryView query={directory}>
      {() =>
        person ? (
          seesAll ? (
            <WholePersonView key={id} id={id} person={person} />
          ) : (
            <PersonHead person={person} />
          )
        ) : (
          <EmptyState
            icon={UserX}
            title="Nobody is here"
            description="They may have left, or their record was deleted."
          />
        )
      }
    </QueryView>
  )
}

/**
 * Mounted with the id as its key, so going to another person starts afresh: an open dialog or an
 * unsent invitation does not carry over to them.
 */
function WholePersonView({ id, person }: { id: string; person: Person }) {
  const { me } = useCrew()
  const { open } = useFrame()
  const query = useQuery(personOf(id))
  // A single value for all four dialogs, so no two can be open together.
  const [asked, setAsked] = useState<'edit' | 'salary' | 'leave' | 'return'>()
  const [unsent, setUnsent] = useState<ComponentProps<typeof UnsentInvitation>>()
  const close = () => setAsked(undefined)
  const isJudged = me.judged.includes(id)
  const isGone = hasLeft(person)
  // HR may not change the employment of anybody listed in me.judged. Editing asks only for HR and
  // stays possible for them.
  const mayChange = me.is_hr && !isJudged

  // Relies on the command's available flag, which asks for an e-mail and a loaded record; both
  // assertions below rest on it.
  const invite = async () => {
    const email = person.email!.trim()
    const question = {
      title: `Invite ${nameOf(person)}?`,
      description: `The letter goes to ${email}. Whoever opens it finds this record as their own, with what ${person.first_name} earns.`,
      confirmLabel: 'Send invitation',
    }
    if (!(await confirm(question))) return
    // Takes sent out of the answer and keeps the rest as the letter, which UnsentInvitation gets
    // as its props.
    const { sent, ...letter } = await inviteEmployee(query.data!.workspace_id, email)
    // Set after each attempt, so a letter that goes out the second time also clears the notice
    // left by the first.
    setUnsent(sent ? undefined : { email, ...letter })
    if (sent) toast.success(`Invitation sent to ${email}`)
  }

  // The buttons appear in the order of this list. The labels follow the state of the person: the
  // same command reads "Last day" at first and "Change last day" once one is recorded.
  const commands: Command[] = [
    {
      id: 'person.invite',
      label: query.data?.is_invited ? 'Invite again' : 'Invite',
      icon: Mail,
      available: me.hires && Boolean(person.email && query.data && !query.data.account_id),
      run: invite,
    },
    {
      id: 'person.edit',
      label: 'Edit',
      icon: Pencil,
      available: me.is_hr,
      run: () => setAsked('edit'),
    },
    {
      id: 'person.salary',
      label: 'Change salary',
      icon: Coins,
      available: me.edits_pay && !isJudged && !isGone,
      // Depends on the right to edit pay and not on being HR, and is closed for somebody who is
      // judged or has left.
      run: () => setAsked('salary'),
    },
    {
      id: 'person.leave',
      label: person.leaves_as || isGone ? 'Change last day' : 'Last day',
      icon: CalendarX,
      available: mayChange,
      run: () => setAsked('leave'),
    },
    {
      id: 'person.stay',
      label: isGone ? 'Never left' : 'Stays after all',
      icon: CalendarCheck,
      available: mayChange && (isGone || Boolean(person.leaves_as)),
      // Both labels lead to the same call, whether the person is already gone or only about to go.
      // It runs without a question.
      run: () => comeBack(id),
    },
    {
      id: 'person.away',
      label: 'Never returned',
      icon: CalendarX,
      available: mayChange && !isGone && !person.leaves_as && Boolean(query.data?.earlier.length),
      // Offered only to somebody who is here, is not about to leave and has an earlier time on
      // record, that is, one who came back.
      run: () => takeReturnBack(id),
    },
    {
      id: 'person.return',
      label: 'Returns',
      icon: Undo2,
      available: mayChange && isGone,
      run: () => setAsked('return'),
    },
    {
      id: 'person.remove',
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      available: mayChange,
      run: async () => {
        const question = {
          title: `Delete the record of ${nameOf(person)}?`,
          description: 'Their papers lose their name. What payroll paid them stays.',
          confirmLabel: 'Delete',
          destructive: true,
        }
        // Declining ends it here, with nothing deleted.
        if (!(await confirm(question))) return
        await removePerson(id)
        // Opened only after the deletion went through, as this page has nobody to show afterwards.
        // If removePerson throws, the page stays where it is.
        open('people')
      },
    },
  ]
  useCommands(commands)

  // A null record is handed on as undefined, so that the view has one value for no data and the
  // function below can take a WholePerson.
  return (
    <QueryView query={{ ...query, data: query.data ?? undefined }}>
      {(whole: WholePerson) => (
        <>
          <PersonHead person={person}>
            {commands
              .filter(({ available }) => available)
              .map((command) => (
                <CommandButton key={command.id} command={command} size="sm" variant="outline" />
              ))}
          </PersonHead>
          {unsent && <UnsentInvitation {...unsent} />}
          {isGone && mayChange && <OpenAccount person={whole} />}
          <PersonParticulars person={whole} />
          <EarlierTimes person={whole} mayChange={mayChange} />
          {'salary' in whole && <SalaryHistory person={whole} />}
          {me.sees_pay && <UnpaidDays personId={id} />}
          <PersonRecords id={id} />
          {asked === 'edit' && <EditPersonDialog person={whole} onClose={close} />}
          {asked === 'salary' && <SalaryDialog person={whole} onClose={close} />}
          {asked === 'leave' && <LeaveDialog person={whole} onClose={close} />}
          {asked === 'return' && <ReturnDialog person={whole} onClose={close} />}
        </>
      )}
    </QueryView>
  )
}
