import { Building2, FileText, Layers, SlidersHorizontal, Users } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { useStoppableWork } from '#core/ai/useStoppableWork.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Form, hasErrors } from '#core/ui/Form.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { CompanyNeeds } from '../../frame/onboarding/CompanyNeeds.tsx'
import { type CreatedCompany, describeCreated } from '../../frame/onboarding/CompanySetup.tsx'
import { createCompany } from '../../frame/onboarding/createCompany.ts'
import { defaultOnboardingAnswers } from '../../frame/settings/recommendModules.ts'
import { useFields } from '../../parts/useFields.ts'
import { companyRecords } from '../../records/companies.ts'
import { documentFileKinds, mostBytes } from '../extraction/readFile.ts'
import { CompanyExtractionReview } from './CompanyExtractionReview.tsx'
import { CompanyInfoStep } from './CompanyInfoStep.tsx'
import { type CompanyExtraction, extractCompany } from './companyExtraction.ts'
import {
  applyCompanyExtraction,
  canAdvanceSetupStep,
  emptyCompany,
  findSetupMistakes,
  newFounder,
  newShareClass,
  typedLists,
} from './companySetup.ts'
import { FoundersStep } from './FoundersStep.tsx'
import { FieldReviewContext } from './fieldReview.ts'
import { firstRecordsOf } from './firstRecords.ts'
import { buildExtractionReviewState, type FieldReviewState } from './reviewItems.ts'
import { type SetupStep, SetupStepHeader } from './SetupStepHeader.tsx'
import { ShareClassesStep } from './ShareClassesStep.tsx'

const steps: SetupStep[] = [
  { key: 'papers', label: 'Papers', icon: FileText },
  { key: 'company', label: 'Company', icon: Building2 },
  { key: 'needs', label: 'What fits', icon: SlidersHorizontal },
  { key: 'classes', label: 'Share classes', icon: Layers },
  { key: 'founders', label: 'Shareholders', icon: Users },
]

interface CompanySetupWizardProps {
  onCreated: (company: CreatedCompany) => void
  /** Back to the short way. */
  onClose: () => void
}

/** Sets a company up with its classes and holders, typed or read from its papers. */
export function CompanySetupWizard({ onCreated, onClose }: CompanySetupWizardProps) {
  const { currentWorkspace } = useWorkspace()
  const { profile } = useAuth()
  const isAiReady = useAiReady()
  const { beginWork, stopWork } = useStoppableWork()
  const [step, setStep] = useState(0)
  const [company, setCompany] = useState(emptyCompany)
  const [shareClasses, setShareClasses] = useState(() => [newShareClass('Common')])
  const [founders, setFounders] = useState(() => [newFounder()])
  const [needs, answer] = useFields(defaultOnboardingAnswers)
  const [result, setResult] = useState<CompanyExtraction>()
  const [reading, setReading] = useState<string>()
  const [unseen, setUnseen] = useState({ unconfirmed: 0, total: 0 })
  const [review, setReview] = useState<FieldReviewState>({ statuses: {}, values: {} })

  const [ownWorkspaceId, setOwnWorkspaceId] = useState<string>()
  const workspaceId =
    ownWorkspaceId ?? (reaches(currentWorkspace?.role, 'editor') ? currentWorkspace?.id : undefined)

  /** Reading counts in a workspace, so newcomers get theirs here; the company moves in later. */
  const openWorkspace = async () => {
    const name = profile?.display_name ? `${profile.display_name}'s workspace` : 'My workspace'
    const row = dataOf(
      await supabase.from('workspaces').insert({ name, is_named: false }).select('id').single(),
    )
    if (!row) throw new Error('Could not create a workspace.')
    // Should the list of workspaces be read again meanwhile, this form must not give way to a loading page.
    queryClient.setQueryData(companyRecords.list(row.id).queryKey, [])
    setOwnWorkspaceId(row.id)
    return row.id
  }

  const read = async (file: File) => {
    if (file.size > mostBytes) {
      toast.error(`${file.name} is larger than 10 MB.`)
      return
    }
    setReading(file.name)
    const signal = beginWork()
    try {
      const found = await extractCompany(file, workspaceId ?? (await openWorkspace()), signal)
      const lost = typedLists(shareClasses, founders).filter((list) =>
        list === 'holders' ? found.founders?.length : found.share_classes?.length,
      )
      const replaces =
        lost.length === 0 ||
        (await confirm({
          title: `Replace the ${lost.join(' and ')} that you have?`,
          description: `${file.name} names others. Your entries would be lost.`,
          confirmLabel: 'Replace them',
          cancelLabel: 'Keep mine',
        }))
      const taken = replaces ? found : { ...found, share_classes: [], founders: [] }
      const next = applyCompanyExtraction(taken, company, shareClasses, founders)
      setCompany(next.company)
      setShareClasses(next.shareClasses)
      setFounders(next.founders)
      setReview(buildExtractionReviewState(taken, next.founders))
      setResult(taken)
    } catch (error) {
      if (signal.aborted) return
      toast.error((error instanceof Error && error.message) || 'AI extraction failed')
    } finally {
      setReading(undefined)
    }
  }

  const top = useRef<HTMLDivElement>(null)
  // What was pressed is gone or stands far below. Some steps begin in their first field by themselves.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each step.
  useEffect(() => {
    if (!(document.activeElement instanceof HTMLInputElement)) top.current?.focus()
  }, [step])

  const isLast = step === steps.length - 1
  const goOn = async () => {
    const mistakes = findSetupMistakes(step === 3 ? shareClasses : [], isLast ? founders : [])
    if (hasErrors(mistakes)) return mistakes
    if (!isLast) return setStep(step + 1)
    const answers = { ...needs, name: company.name, jurisdiction: company.jurisdiction }
    try {
      const records = firstRecordsOf(company, shareClasses, founders)
      const created = await createCompany(answers, workspaceId, records)
      // It said that the workspace is empty.
      queryClient.removeQueries({ queryKey: companyRecords.list(ownWorkspaceId).queryKey })
      onCreated(describeCreated(created, answers))
    } catch (error) {
      toast.error("The company wasn't created", {
        description: error instanceof Error ? error.message : undefined,
      })
    }
  }

  const fieldReview = useMemo(
    () => ({
      ...review,
      confidenceOf: (key: string) => result?.field_confidence?.[key.replace('company.', '')],
      setStatus: (key: string, status: FieldReviewState['statuses'][string]) =>
        setReview((before) => ({ ...before, statuses: { ...before.statuses, [key]: status } })),
    }),
    [review, result],
  )
  const canAdvance =
    !reading && canAdvanceSetupStep(step, result, unseen, company, shareClasses, founders)
  return (
    <FieldReviewContext value={fieldReview}>
      <Form onSubmit={goOn} className="mx-auto w-full max-w-3xl gap-5" data-dirty="">
        <div ref={top} tabIndex={-1} className="outline-none">
          <SetupStepHeader currentStep={step} steps={steps} />
        </div>
        {step === 0 && (
          <>
            <AiNotice>Go on and type what you know.</AiNotice>
            {reading ? (
              <div className="flex flex-col items-center gap-3 py-10">
                <Progress
                  label={`Reading ${reading}`}
                  value={null}
                  valueText=""
                  className="w-full"
                />
                <Button size="sm" variant="outline" onClick={stopWork}>
                  Stop
                </Button>
              </div>
            ) : (
              <FileDrop
                disabled={!isAiReady}
                accept={documentFileKinds}
                title="Drop one of the company's papers here, or choose it"
                hint="Articles, a commercial registration or a share register, up to 10 MB. Or go on without."
                onFiles={([file]) => file && read(file)}
              />
            )}
            {result && !reading && (
              <CompanyExtractionReview
                result={result}
                company={company}
                shareClasses={shareClasses}
                founders={founders}
                onCompanyChange={setCompany}
                onClassesChange={setShareClasses}
                onFoundersChange={setFounders}
                onConfirmationChange={setUnseen}
              />
            )}
          </>
        )}
        {step === 1 && <CompanyInfoStep data={company} onChange={setCompany} />}
        {step === 2 && <CompanyNeeds answers={needs} onAnswer={answer} />}
        {step === 3 && <ShareClassesStep shareClasses={shareClasses} onChange={setShareClasses} />}
        {step === 4 && (
          <FoundersStep
            founders={founders}
            onChange={setFounders}
            authorizedShares={company.authorized_shares}
          />
        )}
        <footer className="flex gap-2">
          <Button variant="ghost" onClick={() => (step === 0 ? onClose() : setStep(step - 1))}>
            Back
          </Button>
          <Button type="submit" className="ml-auto" disabled={!canAdvance}>
            {isLast ? 'Create company' : step === 0 && !result ? 'Go on without papers' : 'Next'}
          </Button>
        </footer>
      </Form>
    </FieldReviewContext>
  )
}
