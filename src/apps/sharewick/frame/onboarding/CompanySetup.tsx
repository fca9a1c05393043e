import { Check } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { useFields } from '../../parts/useFields.ts'
import { JurisdictionSelect } from '../company/JurisdictionSelect.tsx'
import { detectRegionDefaults } from '../settings/detectRegion.ts'
import {
  defaultOnboardingAnswers,
  type OnboardingAnswers,
  recommendModules,
} from '../settings/recommendModules.ts'
import { regionProfiles } from '../settings/regionProfiles.ts'
import { ChoiceQuestion } from './ChoiceQuestion.tsx'
import { createCompany, type NewCompanyAnswers } from './createCompany.ts'
import { ToggleQuestion } from './ToggleQuestion.tsx'

const stageQuestion = {
  title: 'Where does the company stand?',
  options: [
    {
      value: 'preseed',
      label: 'Just starting',
      description: 'Founders, perhaps some first money',
    },
    {
      value: 'series_a_plus',
      label: 'Funded',
      description: 'At least one priced round',
    },
    {
      value: 'established',
      label: 'Established',
      description: 'Several rounds, many holders',
    },
  ],
} as const

type Toggle = {
  [K in keyof OnboardingAnswers]: OnboardingAnswers[K] extends boolean ? K : never
}[keyof OnboardingAnswers]

const toggles: { key: Toggle; title: string; help: string }[] = [
  {
    key: 'hasEmployees',
    title: 'The team holds equity',
    help: 'Options, RSUs or shares that vest',
  },
  {
    key: 'hasSafes',
    title: 'There are SAFEs or notes',
    help: 'Money that turns into shares later',
  },
  { key: 'hasInvestors', title: 'There are investors', help: 'Or a round is planned' },
  { key: 'hasBoard', title: 'There is a board', help: 'With seats, terms and written consents' },
  {
    key: 'wantsPortals',
    title: 'Holders should look in',
    help: 'Investors and team, each their own part',
  },
  { key: 'runsValuations', title: 'Shares are valued regularly', help: 'As for a 409A' },
]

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

const describe = (
  { id, workspace_id, name }: Row<'sharewick_companies'>,
  answers: NewCompanyAnswers,
) => ({
  id,
  workspaceId: workspace_id,
  name,
  nextSteps: recommendModules(answers).nextSteps,
})

/** A few questions, and the company is there with the modules and formats that fit. */
export function CompanySetup({ onCreated, className }: CompanySetupProps) {
  const { currentWorkspace } = useWorkspace()
  const mayCreateHere = reaches(currentWorkspace?.role, 'editor')
  const [answers, answer] = useFields<NewCompanyAnswers>({
    ...defaultOnboardingAnswers,
    name: '',
    jurisdiction: '',
  })

  const create = async () => {
    if (!answers.name.trim()) return { name: 'Give the company a name.' }
    const workspaceId = mayCreateHere ? currentWorkspace?.id : undefined
    onCreated(describe(await createCompany(answers, workspaceId), answers))
  }

  const { region, currency } = detectRegionDefaults(answers.jurisdiction)
  return (
    <Form
      aria-label="Set up a company"
      onSubmit={create}
      className={cn('grid grid-cols-[minmax(0,3fr)_minmax(0,2fr)] items-start gap-8', className)}
    >
      <div className="flex flex-col gap-5">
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
            `Amounts in ${currency}, and the words people use in this region: ${regionProfiles[region].label}.`
          }
        >
          <JurisdictionSelect
            value={answers.jurisdiction}
            onChange={(jurisdiction) => answer({ jurisdiction })}
          />
        </Field>
        <ChoiceQuestion
          question={stageQuestion}
          value={answers.stage}
          onSelect={(stage) => answer({ stage })}
        />
        <div>
          <p className="mb-2 font-medium">What fits the company?</p>
          <div className="grid grid-cols-2 gap-1.5">
            {toggles.map(({ key, ...question }) => (
              <ToggleQuestion
                key={key}
                question={question}
                value={answers[key]}
                onToggle={(value) => answer({ [key]: value })}
              />
            ))}
          </div>
        </div>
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
