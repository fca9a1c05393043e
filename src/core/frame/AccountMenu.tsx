import { CircleUser, LogOut, UserPlus } from 'lucide-react'
import { type ReactNode, Suspense, useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import type { Inviting } from '#core/workspaces/people/PeopleDialog.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { confirmLeave } from './unsavedChanges.ts'

const PeopleDialog = lazyView(async () => ({
  default: (await import('#core/workspaces/people/PeopleDialog.tsx')).PeopleDialog,
}))

const ProfileDialog = lazyView(async () => ({
  default: (await import('#core/session/ProfileDialog.tsx')).ProfileDialog,
}))

interface AccountMenuProps extends Inviting {
  /** Another frame takes this one's place in a moment, and what was opened here would go with it. */
  isPassing?: boolean
  /** The app's own entries. */
  children?: ReactNode
}

/** Who is signed in, their colleagues, an app's own entries about them, and the way out. */
export function AccountMenu({ isPassing = false, children, ...inviting }: AccountMenuProps) {
  const { user, profile, signOut } = useAuth()
  const name = profile?.display_name || user?.email || 'You'
  const { currentWorkspace } = useWorkspace()
  const [arePeopleShown, setPeopleShown] = useState(false)
  const [isProfileShown, setProfileShown] = useState(false)
  const people: Command = {
    id: 'people.open',
    label: 'Invite people…',
    icon: UserPlus,
    group: 'Workspace',
    available: !isPassing && reaches(currentWorkspace?.role, 'admin'),
    run: () => setPeopleShown(true),
  }
  const ownProfile: Command = {
    id: 'profile.open',
    label: 'Your profile',
    icon: CircleUser,
    available: !isPassing && Boolean(user),
    run: () => setProfileShown(true),
  }
  useCommands([people, ownProfile])
  return (
    <>
      <DropdownMenu
        align="end"
        className="w-60"
        trigger={
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={`Your account: ${name}`}
            disabled={isPassing}
          >
            <Avatar name={name} src={profile?.avatar_url} className="size-6" />
          </Button>
        }
      >
        <div className="px-2 pt-1.5 pb-2">
          <p className="truncate font-medium">{name}</p>
          <p className="truncate text-muted-foreground text-xs">{user?.email}</p>
        </div>
        <MenuSeparator />
        {children}
        {people.available && <CommandItem command={people} />}
        <CommandItem command={ownProfile} />
        <MenuSeparator />
        <MenuItem
          icon={LogOut}
          onClick={async () => {
            if (await confirmLeave()) await signOut()
          }}
        >
          Sign out
        </MenuItem>
      </DropdownMenu>
      {isProfileShown && (
        <Suspense>
          <ProfileDialog onClose={() => setProfileShown(false)} />
        </Suspense>
      )}
      {arePeopleShown && (
        <Suspense>
          <PeopleDialog {...inviting} onClose={() => setPeopleShown(false)} />
        </Suspense>
      )}
    </>
  )
}
