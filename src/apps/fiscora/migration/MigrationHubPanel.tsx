import { useState } from 'react'
import { useDirtyFlag } from '#core/frame/UnsavedChangesGuard.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import type { MigrationPlan } from '#lib/ledger/migration/plan.ts'
import type {
  KindResult,
  MigrationProgress,
  MigrationResult,
} from '#lib/ledger/migration/writePlan.ts'
import { sum } from '#lib/number.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { financeToast } from '../kit/financeToast.ts'
import { friendlyErrorMessage } from '../kit/friendlyErrorMessage.ts'
import { MigrationResultSummary } from './MigrationResultSummary.tsx'
import { type MigrationStep, MigrationSteps } from './MigrationSteps.tsx'
import { ReviewStep } from './ReviewStep.tsx'
import { runMigration } from './runMigration.ts'
import { SourceStep } from './SourceStep.tsx'
import { UploadStep } from './UploadStep.tsx'
import { useMigrationFiles } from './useMigrationFiles.ts'

const total = (result: MigrationResult, count: (kind: KindResult) => number) =>
  sum(Object.values(result).map(count))

/** The way from another program's export files to books that go on from there. */
export default function MigrationHubPanel() {
  const { companyId } = useCompanyContext()
  const [step, setStep] = useState<MigrationStep>('source')
  const [sourceId, setSourceId] = useState<string>()
  const files = useMigrationFiles(sourceId ?? '')
  const [progress, setProgress] = useState<MigrationProgress>()
  const [result, setResult] = useState<MigrationResult>()
  const [isBusy, run] = useBusy()
  useDirtyFlag(
    'migration',
    files.files.length > 0 && step !== 'done',
    isBusy ? 'The import is still running.' : 'The files that you chose are not imported yet.',
  )

  const start = (plan: MigrationPlan) =>
    run(async () => {
      if (!companyId) return
      setProgress(undefined)
      try {
        const done = await runMigration({ companyId, plan, onProgress: setProgress })
        setResult(done)
        setStep('done')
        const [created, failed] = [
          total(done, (kind) => kind.created),
          total(done, (kind) => kind.failed),
        ]
        if (failed === 0) {
          financeToast.success(`Migration complete — ${created} records imported`)
        } else {
          financeToast.warn('Migration finished with issues', {
            description: `${created} imported, ${failed} failed — details below.`,
          })
        }
      } catch (cause) {
        financeToast.error('Migration failed', { description: friendlyErrorMessage(cause) })
      } finally {
        setProgress(undefined)
      }
    })

  return (
    <div className="max-w-4xl">
      <MigrationSteps current={step} />
      {step === 'source' && (
        <SourceStep
          value={sourceId}
          onValueChange={setSourceId}
          onContinue={() => setStep('upload')}
        />
      )}
      {step === 'upload' && sourceId && (
        <UploadStep
          sourceId={sourceId}
          files={files}
          onBack={() => setStep('source')}
          onContinue={() => setStep('review')}
        />
      )}
      {step === 'review' && (
        <ReviewStep
          bundle={files.bundle}
          balanceDay={files.balanceDay}
          isBusy={isBusy}
          progress={progress}
          onBack={() => setStep('upload')}
          onStart={start}
        />
      )}
      {step === 'done' && result && (
        <MigrationResultSummary
          result={result}
          onRestart={() => {
            // What failed is mended and tried again: whatever worked is passed over then.
            if (total(result, (kind) => kind.failed) === 0) files.clear()
            setResult(undefined)
            setStep('upload')
          }}
        />
      )}
    </div>
  )
}
