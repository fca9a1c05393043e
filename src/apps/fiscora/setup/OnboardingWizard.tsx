import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Building2, ChevronDown } from 'lucide-react'
import { useRef, useState } from 'react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { messageOf } from '#core/data/errors.ts'
import { WindowFrame } from '#core/frame/WindowFrame.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Form } from '#core/ui/Form.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { findCountry, fiscalYearStartIn } from '#lib/ledger/countries.ts'
import { companyPayrollCountry } from '#lib/payroll/countries.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useCompanies } from '../frame/useCompanies.ts'
import { useWorkspaceForCompanies } from '../frame/useWorkspaceForCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { FinanceStatePanel } from '../kit/states.tsx'
import { BusinessQuestions } from './BusinessQuestions.tsx'
import { CompanyStep } from './CompanyStep.tsx'
import { demoCompanies } from './demoCompanies.ts'
import { knownCompany } from './knownCompany.ts'
import { type CompanyEntries, planCompany } from './planCompany.ts'
import { defaultAnswers, presetFromAnswers } from './preset.ts'
import { StartStep } from './StartStep.tsx'
import { setUpCompany } from './setUpCompany.ts'
import { useOpenDemo } from './useOpenDemo.ts'

/** Where this browser's reader probably is. */
function homeCountry(): string {
  const region = new Intl.Locale(navigator.language).region ?? ''
  return findCountry(region) ? region : ''
}

function firstEntries(known: Partial<CompanyEntries> | null | undefined): CompanyEntries {
  const country = homeCountry()
  return {
    name: '',
    legal_name: '',
    industry: '',
    tax_id: '',
    base_currency: findCountry(country)?.currency ?? 'USD',
    fiscal_year_start: fiscalYearStartIn(country),
    country,
    invoiceTemplate: 'modern',
    coaTemplateKey: presetFromAnswers(defaultAnswers).coaTemplateKey,
    answers: defaultAnswers,
    ...known,
  }
}

const steps = [
  { title: 'Whose books are these?', description: 'Three short steps, and you can post.' },
  {
    title: 'How does the company work?',
    description: 'What you don’t need stays out of your way. It can be switched on any time.',
  },
  { title: 'Ready to start', description: 'This is what the company begins with.' },
] as const

/** In place of the app, for whoever has no company yet or adds another one. */
export function OnboardingWizard() {
  const { companies } = useCompanies()
  const { setShowOnboarding } = useCompanyContext()
  const workspace = useWorkspaceForCompanies()
  const known = useQuery({ ...knownCompany(workspace?.id ?? ''), enabled: workspace !== undefined })
  return (
    <WindowFrame name="Fiscora" mark={<AppIcon appId="fiscora" className="size-5" />}>
      <main className="flex flex-1 overflow-y-auto px-6 py-8">
        {workspace ? (
          <div className="m-auto w-full max-w-xl">
            {companies.length > 0 && (
              <Button
                variant="ghost"
                size="sm"
                className="mb-4 -ml-2.5 text-muted-foreground"
                onClick={() => setShowOnboarding(false)}
              >
                <ArrowLeft aria-hidden /> Back to the books
              </Button>
            )}
            {!known.isLoading && <Steps workspaceId={workspace.id} known={known.data} />}
          </div>
        ) : (
          <div className="m-auto">
            <FinanceStatePanel
              icon={Building2}
              title="No company is open to you"
              description="Ask an admin of your workspace to give you a role in a company's books."
            />
          </div>
        )}
      </main>
    </WindowFrame>
  )
}

interface StepsProps {
  workspaceId: string
  /** What another app says of the company, to begin with. */
  known: Partial<CompanyEntries> | null | undefined
}

function Steps({ workspaceId, known }: StepsProps) {
  const { user } = useAuth()
  const { setCompanyId, setActiveSection, setShowOnboarding } = useCompanyContext()
  const [at, setAt] = useState(0)
  const [entries, setEntries] = useState(() => firstEntries(known))
  const id = useRef(crypto.randomUUID())
  const isPaidIn = ({ country, base_currency }: CompanyEntries) =>
    companyPayrollCountry(country, base_currency) !== undefined
  const change = (next: Partial<CompanyEntries>) =>
    setEntries((before) => {
      const all = { ...before, ...next }
      // Payroll that was chosen for one country isn't there for another.
      return isPaidIn(all) ? all : { ...all, answers: { ...all.answers, runsPayroll: false } }
    })
  const isLast = at === steps.length - 1
  const { title, description } = steps[at] ?? steps[0]

  const goOn = async () => {
    if (!entries.name.trim()) return { name: 'Enter the name of the company.' }
    if (!isLast) return setAt(at + 1)
    if (!user) return
    try {
      const company = await setUpCompany({
        id: id.current,
        workspaceId,
        userId: user.id,
        plan: planCompany(entries),
      })
      setCompanyId(company.id)
      setActiveSection('dashboard')
      setShowOnboarding(false)
      financeToast.success('Company ready — your workspace is configured.', {
        description: 'Adjust anytime in Settings → Modules.',
      })
    } catch (cause) {
      financeToast.error(messageOf(cause) || 'Company setup failed — you can retry')
    }
  }

  return (
    <Form onSubmit={goOn} className="gap-6">
      <header>
        <p className="mb-3 flex items-center gap-1.5">
          <span className="sr-only">
            Step {at + 1} of {steps.length}
          </span>
          {steps.map((step, position) => (
            <span
              key={step.title}
              aria-hidden
              className={cn(
                'h-1 w-10 rounded-full bg-border transition-colors',
                position <= at && 'bg-primary-fill',
              )}
            />
          ))}
        </p>
        <h1 className="font-semibold text-2xl tracking-tight">{title}</h1>
        <p className="mt-1 text-muted-foreground">{description}</p>
      </header>
      {at === 0 && <CompanyStep entries={entries} onChange={change} />}
      {at === 1 && (
        <BusinessQuestions
          answers={entries.answers}
          isPaidHere={isPaidIn(entries)}
          onChange={(answer) => {
            const answers = { ...entries.answers, ...answer }
            change({ answers, coaTemplateKey: presetFromAnswers(answers).coaTemplateKey })
          }}
        />
      )}
      {isLast && <StartStep entries={entries} onChange={change} />}
      <footer className="flex items-center gap-2">
        <Button type="submit">{isLast ? 'Create company' : 'Continue'}</Button>
        {at > 0 ? (
          <Button variant="ghost" onClick={() => setAt(at - 1)}>
            Back
          </Button>
        ) : (
          <DemoMenu />
        )}
      </footer>
    </Form>
  )
}

function DemoMenu() {
  const { openDemo, busyDemo } = useOpenDemo()
  return (
    <DropdownMenu
      align="end"
      className="w-84"
      trigger={
        <Button variant="ghost" className="ml-auto text-muted-foreground" busy={!!busyDemo}>
          Explore a demo company <ChevronDown aria-hidden />
        </Button>
      }
    >
      {demoCompanies.map(({ key, entries, description }) => (
        <MenuItem key={key} onClick={() => void openDemo(key)}>
          <span className="flex flex-col whitespace-normal">
            {entries.name}
            <span className="text-muted-foreground text-xs">{description}</span>
          </span>
        </MenuItem>
      ))}
    </DropdownMenu>
  )
}
