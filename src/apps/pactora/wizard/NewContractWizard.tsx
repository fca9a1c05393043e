/*
 * Holds the whole form of a new contract, while the steps get values and callbacks to change them.
 * Submitting runs goOn, which returns mistakes by field name, moves one step ahead, or at the last
 * step writes contract and parties with a single database call. The step moves by one at a time,
 * so the review is reached by way of the checks on title, party e-mails and terms. The starting
 * text is held apart from the form, because the choice depends on the contract type.
 */
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Form } from '#core/ui/Form.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import { isEmail } from '#lib/email.ts'
import { useContractFigures } from '../records/figures.ts'
import { ContractDetailsStep } from './ContractDetailsStep.tsx'
import { ContractPartiesStep } from './ContractPartiesStep.tsx'
import { ContractReviewStep } from './ContractReviewStep.tsx'
import { ContractTermsStep } from './ContractTermsStep.tsx'
import { ContractTypeStep } from './ContractTypeStep.tsx'
import {
  emptyParty,
  mistakesIn,
  type NewContractForm,
  rowOf,
  type UpdateForm,
} from './contractForm.ts'
import { TextChoice, useStartingTexts } from './TextChoice.tsx'

/**
 * The order counts: panels is indexed the same way, and goOn knows Details, Parties and Terms by
 * their numbers 1, 2 and 3.
 */
const steps = ['Type', 'Details', 'Parties', 'Terms', 'Review'] as const

interface NewContractWizardProps {
  workspaceId: string
  onCreated: (contractId: string) => void
  onClose: () => void
}

/** Draws up a contract in five steps. Its text begins with a template, filled in from what is entered. */
export function NewContractWizard({ workspaceId, onCreated, onClose }: NewContractWizardProps) {
  const { user, profile } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const { data: figures } = useContractFigures()
  const [step, setStep] = useState(0)
  const [chosenText, setChosenText] = useState<string>()
  // Filled once when the wizard opens; a profile or workspace that arrives later does not change
  // it. The first party is the user's own side, named by the display name or else by the part of
  // the e-mail before the @.
  const [form, setForm] = useState<NewContractForm>(() => ({
    contract_type: 'nda',
    title: '',
    description: '',
    priority: 'medium',
    department: '',
    owner_id: user?.id ?? '',
    tags: '',
    value: '',
    currency: '',
    effective_date: '',
    expiration_date: '',
    notice_period_days: '',
    renewal_notice_date: '',
    auto_renew: false,
    renewal_terms: '',
    jurisdiction: '',
    governing_law: '',
    parties: [
      {
        name: profile?.display_name || user?.email?.split('@')[0] || '',
        email: user?.email ?? '',
        company: companyNameOf(currentWorkspace),
        role: 'our_company',
      },
      emptyParty,
    ],
  }))
  // The currency stays empty in form until somebody picks one, so the one from figures still takes
  // effect when it loads after opening. Until then it is USD.
  const data = { ...form, currency: form.currency || figures?.currency || 'USD' }
  // Builds on the held form, not on that of the render, so that several updates in one handler all
  // last. The terms step relies on this when it changes two fields at once.
  const update: UpdateForm = (field, value) => setForm((held) => ({ ...held, [field]: value }))
  const texts = useStartingTexts(form.contract_type)
  // Undefined means that nobody has chosen, and the first option applies, which may change while
  // templates load. An empty string is a choice of its own, the empty page, hence ?? and not ||.
  // That page closes the list, so there is a first option even without templates.
  const text = chosenText ?? texts.options[0]!.value

  // onCreated comes after write has finished, as it needs the id of the stored contract.
  const create = async () => {
    const made = await write({
      run: () => {
        const { templateId, content } = texts.textOf(text)
        return callDatabase('pactora_draw_up', {
          p_contract: { ...rowOf(data), workspace_id: workspaceId } as Json,
          p_parties: data.parties as unknown as Json,
          p_template_id: templateId,
          p_content: content,
        })
      },
      changes: ['pactora_contracts', 'pactora_parties', 'pactora_templates'],
      success: 'Contract created',
      failure: 'Failed to create contract',
    })
    onCreated(made.id)
  }

  /** What has to be put right before the next step. */
  const goOn = async () => {
    // The title is entered at step 1 and the rest at step 3, so each is held back until its own
    // step is submitted.
    const { title, ...terms } = mistakesIn(data)
    if (step === 1 && title) return { title }
    if (step === 2) {
      // An empty e-mail passes. The first wrong one is reported: if it is the second party's,
      // wrong is 1 and the key is party-1-email.
      const wrong = data.parties.findIndex(({ email }) => email.trim() && !isEmail(email.trim()))
      if (wrong >= 0) return { [`party-${wrong}-email`]: 'This is no e-mail address.' }
    }
    // The keys of terms are there even when nothing is wrong, with undefined behind them, so the
    // values have to be tested and not the object.
    if (step === 3 && Object.values(terms).some(Boolean)) return terms
    if (step === steps.length - 1) return create()
    setStep(step + 1)
    return undefined
  }

  // All five elements are made at each render, but just the one at step is mounted. State inside a
  // step is lost on leaving it, so what has to last is held in this component.
  const panels = [
    <>
      <ContractTypeStep
        selected={data.contract_type}
        onSelect={(type) => {
          // The options differ by type, so a text chosen before is dropped and the first option of
          // the new type applies.
          update('contract_type', type)
          setChosenText(undefined)
        }}
      />
      <TextChoice texts={texts} value={text} onChange={setChosenText} />
    </>,
    <ContractDetailsStep key="details" data={data} update={update} />,
    <ContractPartiesStep
      key="parties"
      parties={data.parties}
      onAdd={() => setForm({ ...form, parties: [...form.parties, emptyParty] })}
      onRemove={(position) =>
        setForm({ ...form, parties: form.parties.filter((_, i) => i !== position) })
      }
      onUpdate={(position, field, value) =>
        setForm((held) => ({
          ...held,
          parties: held.parties.map((party, i) =>
            i === position ? { ...party, [field]: value } : party,
          ),
        }))
      }
    />,
    <ContractTermsStep key="terms" data={data} update={update} />,
    <ContractReviewStep key="review" data={data} />,
  ]
  return (
    <Dialog open onOpenChange={onClose} size="lg" title="New Contract">
      <Form onSubmit={goOn}>
        <DialogBody className="flex min-h-96 flex-col gap-4">
          <ol aria-label="Steps" className="flex gap-1.5">
            {steps.map((name, i) => (
              <li
                key={name}
                aria-current={i === step ? 'step' : undefined}
                className={cn(
                  'flex-1 border-t-2 pt-1 text-muted-foreground text-xs',
                  i <= step && 'border-primary text-foreground',
                )}
              >
                {name}
              </li>
            ))}
          </ol>
          {panels[step]}
        </DialogBody>
        <DialogFooter>
          <Button variant="ghost" onClick={step === 0 ? onClose : () => setStep(step - 1)}>
            {step === 0 ? 'Cancel' : 'Back'}
          </Button>
          <Button type="submit">{step === steps.length - 1 ? 'Create Contract' : 'Next'}</Button>
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
