import { ArrowLeft, Building2 } from 'lucide-react'
import { useState } from 'react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { WindowFrame } from '#core/frame/WindowFrame.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Form } from '#core/ui/Form.tsx'
import { FinanceStatePanel } from '../kit/states.tsx'
import { CompanyFields, emptyCompany } from './CompanyFields.tsx'
import { useCompanyContext } from './FinanceAppState.tsx'
import { useCompanies } from './useCompanies.ts'
import { useWorkspaceForCompanies } from './useWorkspaceForCompanies.ts'

/** In place of the app, for whoever has no company yet or adds another one. */
export function CompanySetup() {
  const { companies, createCompany } = useCompanies()
  const { setShowOnboarding, setActiveSection } = useCompanyContext()
  const [values, setValues] = useState(emptyCompany)
  const workspace = useWorkspaceForCompanies()

  const submit = async () => {
    const name = values.name.trim()
    if (!name) return { name: 'Enter the name of the company.' }
    await createCompany.mutateAsync({ ...values, name, workspace_id: workspace!.id })
    setActiveSection('dashboard')
  }

  return (
    <WindowFrame name="Fiscora" mark={<AppIcon appId="fiscora" className="size-5" />}>
      <main className="flex flex-1 overflow-y-auto px-6 py-10">
        {workspace ? (
          <div className="m-auto w-full max-w-md">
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
            <h1 className="font-semibold text-2xl tracking-tight">
              {companies.length > 0 ? 'Add a company' : 'Whose books are these?'}
            </h1>
            <p className="mt-1 text-muted-foreground">
              Each company has books, people and settings of its own. All of this can be changed
              later.
            </p>
            <Form onSubmit={submit} className="mt-6">
              <div className="grid grid-cols-2 items-start gap-4">
                <CompanyFields
                  values={values}
                  onChange={(change) => setValues((before) => ({ ...before, ...change }))}
                />
              </div>
              <Button type="submit" className="mt-2 self-start">
                Create company
              </Button>
            </Form>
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
