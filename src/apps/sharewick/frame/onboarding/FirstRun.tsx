import {
  ArrowLeft,
  Briefcase,
  Building2,
  ChevronRight,
  Compass,
  Gift,
  type LucideIcon,
} from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { ClosedDoor } from '#core/frame/ClosedDoor.tsx'
import { Button } from '#core/ui/Button.tsx'
import { tellApart } from '#core/workspaces/tellApart.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { InvitationList } from '../account/InvitationList.tsx'
import { learningPath } from '../navigation/learningPath.ts'
import { type OnboardingPath, onboardingPersonas } from '../settings/recommendModules.ts'
import { CompanySetup, type CreatedCompany } from './CompanySetup.tsx'
import { SampleList } from './SampleList.tsx'

const icons: Record<OnboardingPath, LucideIcon> = {
  founder: Building2,
  investor: Briefcase,
  team: Gift,
  explore: Compass,
}

interface FirstRunProps {
  onCreated: (company: CreatedCompany) => void
  onOpenSample: (companyId: string) => void
}

/** Where people start who have no company yet. */
export function FirstRun({ onCreated, onOpenSample }: FirstRunProps) {
  const { currentWorkspace } = useWorkspace()
  const [path, setPath] = useState<OnboardingPath>()
  const chosen = onboardingPersonas.find((persona) => persona.path === path)

  // Colleagues who may set nothing up here see what an admin opens to them.
  if (currentWorkspace && !reaches(currentWorkspace.role, 'editor')) {
    return (
      <div className="m-auto max-w-lg text-center [&_ul]:justify-center">
        <ClosedDoor view={undefined} />
        <OtherWorkspaces />
      </div>
    )
  }
  if (!chosen) {
    return (
      <div className="m-auto w-full max-w-lg px-6 py-10">
        <h1 className="font-semibold text-2xl tracking-tight">What brings you here?</h1>
        <p className="mt-1 text-muted-foreground">You can do all of it later, too.</p>
        <ul className="mt-6 flex flex-col gap-2">
          {onboardingPersonas.map(({ path: each, label, description }) => {
            const Icon = icons[each]
            return (
              <li key={each}>
                <button
                  type="button"
                  onClick={() => setPath(each)}
                  className="group flex w-full items-center gap-4 rounded-lg border bg-card px-4 py-3.5 text-left transition-colors hover:border-input"
                >
                  <Icon aria-hidden className="size-5 shrink-0 text-primary" />
                  <span className="min-w-0 flex-1">
                    <span className="block font-medium text-base">{label}</span>
                    <span className="block text-muted-foreground">{description}</span>
                  </span>
                  <ChevronRight
                    aria-hidden
                    className="size-4 text-muted-foreground transition-transform group-hover:translate-x-0.5"
                  />
                </button>
              </li>
            )
          })}
        </ul>
        <p className="mt-5 text-muted-foreground">
          New to equity?{' '}
          <Link to={learningPath} className="text-primary underline underline-offset-4">
            Start with the learning center
          </Link>
        </p>
        <OtherWorkspaces />
      </div>
    )
  }

  return (
    <div className="mx-auto w-full max-w-4xl px-6 py-8">
      <Button variant="ghost" size="sm" className="-ml-2" onClick={() => setPath(undefined)}>
        <ArrowLeft aria-hidden /> Back
      </Button>
      <h1 className="mt-3 font-semibold text-2xl tracking-tight">{chosen.label}</h1>
      <p className="mt-1 mb-6 text-muted-foreground">{chosen.description}</p>
      {path === 'founder' && <CompanySetup onCreated={onCreated} />}
      {path === 'investor' && (
        <InvitationList emptyHint="Ask the company that you back to invite" />
      )}
      {path === 'team' && <InvitationList />}
      {path === 'explore' && <SampleList onOpen={onOpenSample} />}
    </div>
  )
}

function OtherWorkspaces() {
  const { currentWorkspace, workspaces, switchWorkspace } = useWorkspace()
  const others = [...tellApart(workspaces)].filter(([id]) => id !== currentWorkspace?.id)
  if (others.length === 0) return null
  return (
    <section className="mt-8">
      <h2 className="font-medium">Or open another workspace</h2>
      <ul className="mt-2 flex flex-wrap gap-2">
        {others.map(([id, name]) => (
          <li key={id}>
            <Button variant="outline" onClick={() => switchWorkspace(id)}>
              {name}
            </Button>
          </li>
        ))}
      </ul>
    </section>
  )
}
