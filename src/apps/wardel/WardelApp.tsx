/*
 * Decides whether the signed-in user gets the administrators' console or a refusal, and builds
 * that console. The answer comes from the database and is cached for each user. Until it is there,
 * a loader is shown; after that either Console or AccessDenied is mounted. Console adds the
 * commands for its sections and puts the arrow keys to work within the frame.
 */
import { useQuery } from '@tanstack/react-query'
import { ShieldX } from 'lucide-react'
import { useNavigate } from 'react-router'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { usePreloadedViews } from '#core/frame/usePreloadedViews.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { RouteLoader } from '#core/start/RouteLoader.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { SectionKeys } from './SectionKeys.tsx'
import { descriptions, views } from './views.ts'

/**
 * The user's id is in the key, so that after a change of user the former one's answer isn't taken
 * for the new one's.
 */
const access = (userId: string | undefined) =>
  tableQuery({
    key: ['wardel-access', userId ?? null],
    tables: ['user_roles'],
    enabled: Boolean(userId),
    // Whoever can't be shown to be an administrator isn't one.
    read: () => callDatabase('is_super_admin', {}).catch(() => false),
  })

/** The console of whoever runs the system. What it may change decides the database. */
export default function WardelApp() {
  const { user } = useAuth()
  const { data: isAdmin } = useQuery(access(user?.id))
  // Undefined means not answered yet, also while no user is known. Treating it as false would show
  // the refusal for a moment to administrators too. A failed request arrives here as false and not
  // as undefined.
  if (isAdmin === undefined) return <RouteLoader />
  return isAdmin ? <Console /> : <AccessDenied />
}

/**
 * Mounted only once the right is confirmed, so nobody else preloads the views or gets these
 * commands.
 */
function Console() {
  const navigate = useNavigate()
  usePreloadedViews(views)
  // "Offerly" is another app, which not every installation has.
  const offerly = suiteApps().find(({ id }) => id === 'offerly')
  // One command for each section, found by its description, or by its key where it has none. The
  // last entry is there only if the other app is installed.
  useCommands([
    ...views
      .flatMap((group) => group.views)
      .map(({ key, icon }) => ({
        id: `wardel.about.${key}`,
        label: descriptions[key] ?? key,
        icon,
        group: 'Sections',
        run: () => navigate(`/wardel/${key}`),
      })),
    ...(offerly
      ? [
          {
            id: 'wardel.offerly',
            label: 'Offerly',
            icon: offerly.icon,
            group: 'Quick Links',
            run: () => navigate('/offerly'),
          },
        ]
      : []),
  ])
  // SectionKeys draws nothing. It stands among the buttons so that it is mounted, and listens to
  // the keys, as long as the frame is there.
  return <AppFrame app="wardel" groups={views} buttons={<SectionKeys />} keys={sectionKeys} />
}

/**
 * Only the description of the keys; what they do is in SectionKeys, so a change there needs one
 * here.
 */
const sectionKeys = [
  { label: 'Next section', keys: '↓' },
  { label: 'Section before', keys: '↑' },
]

function AccessDenied() {
  const navigate = useNavigate()
  return (
    <main className="flex h-dvh animate-rise flex-col items-center justify-center px-6 text-center">
      <span className="flex size-12 items-center justify-center rounded-lg bg-destructive-tint text-destructive">
        <ShieldX aria-hidden className="size-6" />
      </span>
      <h1 className="mt-4 font-semibold text-xl">Access Denied</h1>
      <p className="mt-1 max-w-md text-muted-foreground">
        Wardel is restricted to super administrators. Contact your workspace owner for access.
      </p>
      <Button variant="outline" className="mt-5" onClick={() => navigate('/')}>
        Back to Home
      </Button>
    </main>
  )
}
