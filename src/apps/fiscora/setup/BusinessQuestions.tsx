import type { BusinessAnswers } from '#lib/ledger/financeSettings.ts'
import { OnboardingChoiceQuestion, OnboardingToggleQuestion } from './OnboardingQuestions.tsx'

const kind = {
  title: 'What does the company sell?',
  options: [
    { value: 'services', label: 'Services', description: 'Time, advice, projects' },
    { value: 'products', label: 'Products', description: 'Goods, in a shop or online' },
    { value: 'mixed', label: 'Products and services' },
    { value: 'software', label: 'Software', description: 'Licences and subscriptions' },
    { value: 'other', label: 'Something else' },
  ],
} as const

const team = {
  title: 'How many people work in it?',
  options: [
    { value: 'solo', label: 'Just me' },
    { value: 'small', label: '2 to 10' },
    { value: 'medium', label: '11 to 50' },
    { value: 'large', label: 'More than 50' },
  ],
} as const

type Toggle = {
  [Key in keyof BusinessAnswers]: BusinessAnswers[Key] extends boolean ? Key : never
}[keyof BusinessAnswers]

const toggles: { key: Toggle; title: string; help?: string }[] = [
  { key: 'tracksInventory', title: 'We keep stock', help: 'Levels, warehouses and counts' },
  { key: 'sendsEstimates', title: 'We send estimates', help: 'Before the work begins' },
  { key: 'usesPurchaseOrders', title: 'We order by purchase order' },
  { key: 'usesProjects', title: 'We work in projects', help: 'With time tracked on them' },
  { key: 'runsPayroll', title: 'We pay employees', help: 'Pay runs and payslips' },
  { key: 'multiCurrency', title: 'We deal in other currencies' },
  { key: 'wantsPortal', title: 'Customers should see their invoices online' },
]

interface BusinessQuestionsProps {
  answers: BusinessAnswers
  /** Whether pay can be worked out in the company's country. Elsewhere payroll isn't offered. */
  isPaidHere: boolean
  onChange: (change: Partial<BusinessAnswers>) => void
}

/** How a company works: what it sells, with how many people, and what else it needs. */
export const BusinessQuestions = ({ answers, isPaidHere, onChange }: BusinessQuestionsProps) => (
  <div className="flex flex-col gap-6">
    <div className="grid grid-cols-2 items-start gap-4">
      <OnboardingChoiceQuestion
        question={kind}
        value={answers.businessKind}
        onSelect={(businessKind) => onChange({ businessKind })}
      />
      <OnboardingChoiceQuestion
        question={team}
        value={answers.teamSize}
        onSelect={(teamSize) => onChange({ teamSize })}
      />
    </div>
    <section>
      <h2 className="mb-2 font-medium">What else is part of it?</h2>
      <div className="grid grid-cols-2 gap-x-4 gap-y-1.5">
        {toggles
          .filter(({ key }) => isPaidHere || key !== 'runsPayroll')
          .map(({ key, ...question }) => (
            <OnboardingToggleQuestion
              key={key}
              question={question}
              value={answers[key]}
              onToggle={(on) => onChange({ [key]: on })}
            />
          ))}
      </div>
    </section>
  </div>
)
