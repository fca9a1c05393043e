import { useQuery } from '@tanstack/react-query'
import { Check } from 'lucide-react'
import { Suspense, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { useFields } from '../../parts/useFields.ts'
import { JurisdictionSelect } from '../company/JurisdictionSelect.tsx'
import { detectRegionDefaults } from '../settings/detectRegion.ts'
import { defaultOnboardingAnswers, recommendModules } from '../settings/recommendModules.ts'
import { regionProfiles } from '../settings/regionProfiles.ts'
import { CompanyNeeds } from './CompanyNeeds.tsx'
import { createCompany, type NewCompanyAnswers } from './createCompany.ts'
import { knownCompany } from './knownCompany.ts'

export interface CreatedCompany {
  id: string
  workspaceId: string
  name: string
  nextSteps: string[]
}

interface CompanySetupProps {
  onCreated: (company: CreatedCompany) => void
  className?: string
}

export const describeCreated = (
  { id, workspace_id, name }: Row<'sharewick_companies'>,
  answers: NewCompanyAnswers,
) => ({
  id,
  workspaceId: workspace_id,
  name,
  nextSteps: recommendModules(answers).nextSteps,
})

const CompanySetupWizard = lazyView(async () => ({
  default: (await import('../../intake/company/CompanySetupWizard.tsx')).CompanySetupWizard,
}))

/** A few questions, and the company is there with the modules and formats that fit. */
export function CompanySetup(props: CompanySetupProps) {
  const { currentWorkspace } = useWorkspace()
  // Others may not see the company that is there already, and would make it twice.
  const seesAll = reaches(currentWorkspace?.role, 'admin')
  const known = useQuery(knownCompany((seesAll && currentWorkspace?.id) || ''))
  return known.isLoading ? null : <SetupForm {...props} known={known.data} />
}

interface SetupFormProps extends CompanySetupProps {
  /** What the books say of the company, to begin with. */
  known: Partial<NewCompanyAnswers> | null | undefined
}

function SetupForm({ onCreated, className, known }: SetupFormProps) {
  const { currentWorkspace } = useWorkspace()
  const [fromPapers, setFromPapers] = useState(false)
  const mayCreateHere = reaches(currentWorkspace?.role, 'editor')
  const [answers, answer] = useFields<NewCompanyAnswers>({
    ...defaultOnboardingAnswers,
    name: '',
    jurisdiction: '',
    ...known,
  })

  const create = async () => {
    if (!answers.name.trim()) return { name: 'Give the company a name.' }
    const workspaceId = mayCreateHere ? currentWorkspace?.id : undefined
    onCreated(describeCreated(await createCompany(answers, workspaceId), answers))
  }

  if (fromPapers) {
    return (
      <Suspense>
        <CompanySetupWizard onCreated={onCreated} onClose={() => setFromPapers(false)} />
      </Suspense>
    )
  }

  const region = detectRegionDefaults(answers.jurisdiction)
  return (
    <Form
      aria-label="Set up a company"
      onSubmit={create}
      className={cn('grid grid-cols-[minmax(0,3fr)_minmax(0,2fr)] items-start gap-8', className)}
    >
      <div className="flex flex-col gap-5">
        <Notice
          title="Do you have the company's papers at hand?"
          actions={
            <Button variant="outline" size="sm" onClick={() => setFromPapers(true)}>
              Set up from papers
            </Button>
          }
        >
          Articles or a share register fill in its shares and holders, too.
        </Notice>
        {!mayCreateHere && (
          <Notice>
            You can only look at {currentWorkspace?.name}, so this company gets a workspace of its
            own.
          </Notice>
        )}
        <Field label="Company name" name="name">
          <Input
            autoFocus
            autoComplete="organization"
            value={answers.name}
            onValueChange={(name) => answer({ name })}
          />
        </Field>
        <Field
          label="Jurisdiction"
          help={
            answers.jurisdiction &&
            `Amounts in ${answers.currency ?? region.currency}, and the words people use in this region: ${regionProfiles[region.region].label}.`
          }
        >
          <JurisdictionSelect
            value={answers.jurisdiction}
            onChange={(jurisdiction) => answer({ jurisdiction, currency: undefined })}
          />
        </Field>
        <CompanyNeeds answers={answers} onAnswer={answer} />
      </div>
      <aside className="sticky top-0 rounded-lg border bg-card p-5">
        <h3 className="font-medium">You start with</h3>
        <ul aria-live="polite" className="mt-3 flex flex-col gap-2">
          {recommendModules(answers).summary.map((line) => (
            <li key={line} className="flex gap-2 text-muted-foreground">
              <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
              {line}
            </li>
          ))}
        </ul>
        <p className="mt-4 text-muted-foreground text-xs">
          Every module can be turned on or off later in the settings.
        </p>
        <Button type="submit" className="mt-4 w-full">
          Create company
        </Button>
      </aside>
    </Form>
  )
}
