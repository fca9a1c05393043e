import {
  FileText,
  ListChecks,
  ListOrdered,
  Mail,
  ShieldAlert,
  Sparkles,
  TextCursorInput,
} from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { localToday } from '#lib/day.ts'
import { readFilled, readText } from '#lib/read.ts'
import { isSignerDone } from '#lib/signing/signers.ts'
import { AgreementPicker } from '../parts/AgreementPicker.tsx'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { type SigningDocument, useInksealDocuments } from '../records/documents.ts'
import { useInksealSigners } from '../records/signers.ts'
import { AnalysisResults, ObligationRow } from './AnalysisResults.tsx'
import { readObligations } from './agreementAnalysis.ts'
import { type AiAction, type AiAnswer, askAboutAgreement } from './answers.ts'
import { applyOrder, placeFields } from './applyAnswers.ts'
import { ClauseCard } from './ClauseCard.tsx'
import { FieldsCard } from './FieldsCard.tsx'
import { MessageCard } from './MessageCard.tsx'
import { OrderCard } from './OrderCard.tsx'
import { RiskCard } from './RiskCard.tsx'
import { SummaryCard } from './SummaryCard.tsx'
import { useAgreementAnalysis } from './useAgreementAnalysis.ts'

/** What the AI can do with an agreement's text. */
export default function InksealAISuite() {
  const { currentWorkspace } = useWorkspace()
  const { documents, isLoading } = useInksealDocuments(currentWorkspace?.id)
  const { newAgreement } = useAgreementPlaces()
  if (isLoading) return <ListSkeleton items={4} />
  return (
    <div className="mx-auto flex w-full max-w-5xl flex-col gap-6">
      <AiNotice>Everything else about your agreements works without it.</AiNotice>
      {documents.length > 0 ? (
        <Workbench agreements={documents.filter(({ file_url }) => file_url)} />
      ) : (
        <EmptyState
          icon={Sparkles}
          title="No agreement to read yet"
          description="Upload a contract, and its risks are explained here from its own text."
          command={newAgreement}
        />
      )}
    </div>
  )
}

function Workbench({ agreements }: { agreements: readonly SigningDocument[] }) {
  const isReady = useAiReady()
  const [chosen, setChosen] = useState<string | null>(null)
  const agreement = agreements.find(({ id }) => id === chosen)
  const { analysis, runAgreementAnalysis, stopAnalysis, clearAnalysis } =
    useAgreementAnalysis(agreement)
  const isAnalyzing = analysis.status === 'analyzing'
  // Those of an earlier run stay when the next one fails.
  const hasFindings =
    Boolean(analysis.summaries.executive) ||
    analysis.clauses.length + analysis.anomalies.length + analysis.complianceItems.length > 0
  return (
    <>
      <Card className="flex flex-col gap-4">
        <div>
          <h2 className="font-semibold text-base">Have an agreement explained</h2>
          <p className="text-muted-foreground">
            The AI reads the whole text: a summary, each clause with its risk, and what is missing.
            It is no legal advice.
          </p>
        </div>
        <div className="flex flex-wrap gap-2">
          <AgreementPicker
            agreements={agreements}
            value={chosen}
            onValueChange={(id) => {
              clearAnalysis()
              setChosen(id)
            }}
            className="min-w-64 flex-1"
          />
          {isAnalyzing ? (
            <Button variant="outline" onClick={stopAnalysis}>
              Stop
            </Button>
          ) : (
            <Button disabled={!isReady} onClick={() => void runAgreementAnalysis()}>
              <Sparkles aria-hidden /> Analyze
            </Button>
          )}
        </div>
        {isAnalyzing && (
          <Progress label={`Reading “${agreement?.title}”`} value={Math.round(analysis.progress)} />
        )}
      </Card>
      {hasFindings && !isAnalyzing && analysis.unread && (
        <Notice tone="warning">{analysis.unread}</Notice>
      )}
      {hasFindings && !isAnalyzing && agreement && (
        <AnalysisResults
          findings={analysis}
          obligations={<Obligations documentId={agreement.id} />}
        />
      )}
      {agreement && <SingleActions key={agreement.id} agreement={agreement} />}
    </>
  )
}

function Obligations({ documentId }: { documentId: string }) {
  const asking = useAiCall((_: undefined, signal) =>
    askAboutAgreement('find_obligations', { documentId }, signal),
  )
  const obligations = asking.result && readObligations(asking.result, localToday())
  return (
    <>
      <AiNotice call={asking} />
      {obligations ? (
        obligations.length > 0 ? (
          <ul className="divide-y rounded-lg border bg-card">
            {obligations.map((obligation) => (
              <ObligationRow key={obligation.id} obligation={obligation} />
            ))}
          </ul>
        ) : (
          <p className="text-muted-foreground">The text names no obligations.</p>
        )
      ) : (
        <AiButton
          variant="outline"
          className="self-start"
          call={asking}
          onClick={() => asking.run(undefined)}
        >
          List the obligations
        </AiButton>
      )}
    </>
  )
}

interface Single {
  key: string
  action: AiAction
  label: string
  icon: Icon
}

const singles: readonly Single[] = [
  { key: 'summary', action: 'summarize', label: 'Summary', icon: FileText },
  { key: 'risks', action: 'analyze_risk', label: 'Risks', icon: ShieldAlert },
  { key: 'clauses', action: 'analyze_risk', label: 'Clauses', icon: ListChecks },
  { key: 'fields', action: 'detect_fields', label: 'Fields to sign', icon: TextCursorInput },
  { key: 'message', action: 'compose_message', label: 'Message to signers', icon: Mail },
  { key: 'order', action: 'suggest_order', label: 'Signing order', icon: ListOrdered },
]

async function copy(text: string) {
  await navigator.clipboard.writeText(text)
}

function SingleActions({ agreement }: { agreement: SigningDocument }) {
  const isReady = useAiReady()
  const { signers } = useInksealSigners(agreement.id)
  const [shown, setShown] = useState<Single>()
  const [answers, setAnswers] = useState<Partial<Record<AiAction, AiAnswer>>>({})
  const asking = useAiCall(
    (action: AiAction, signal) =>
      askAboutAgreement(
        action,
        {
          documentId: agreement.id,
          ...(action === 'detect_fields' && { signerNames: signers.map(({ name }) => name) }),
        },
        signal,
      ),
    (answer, action) => setAnswers((all) => ({ ...all, [action]: answer })),
  )
  const { isRunning, stop, run: ask } = asking
  const open = (single: Single) => {
    setShown(single)
    if (answers[single.action]) stop()
    else ask(single.action)
  }
  const result = shown && answers[shown.action]
  const isOpen = !signers.some(isSignerDone) && !agreement.completed_at && !agreement.voided_at
  const copyAndTell = async (text: string) => {
    await copy(text)
    toast.success('Copied')
  }

  return (
    <Section title="One thing at a time">
      <div className="flex flex-wrap gap-2">
        {singles.map((single) => (
          <Button
            key={single.key}
            variant={single === shown ? 'secondary' : 'outline'}
            aria-pressed={single === shown}
            disabled={!isReady}
            onClick={() => open(single)}
          >
            <single.icon aria-hidden /> {single.label}
          </Button>
        ))}
      </div>
      {isRunning && (
        <div className="flex flex-col gap-3">
          <p className="flex items-center gap-3 text-muted-foreground">
            Reading the agreement…
            <Button size="sm" variant="ghost" onClick={stop}>
              Stop
            </Button>
          </p>
          <ListSkeleton items={3} />
        </div>
      )}
      <AiNotice call={asking} />
      {!isRunning && result && (
        <>
          {readFilled(result.unread) && (
            <Notice tone="warning">{readText(result.unread, '')}</Notice>
          )}
          {shown.key === 'summary' && <SummaryCard result={result} onCopy={copyAndTell} />}
          {shown.key === 'risks' && <RiskCard result={result} />}
          {shown.key === 'clauses' && <ClauseCard result={result} />}
          {shown.key === 'fields' && (
            <FieldsCard
              result={result}
              onPlaceFields={() => placeFields(agreement, signers, result)}
            />
          )}
          {shown.key === 'message' && (
            <MessageCard
              result={result}
              onCopy={copy}
              onRegenerate={() => ask('compose_message')}
            />
          )}
          {shown.key === 'order' && (
            <OrderCard
              result={result}
              onApply={isOpen ? () => applyOrder(agreement, signers, result) : undefined}
            />
          )}
        </>
      )}
    </Section>
  )
}
