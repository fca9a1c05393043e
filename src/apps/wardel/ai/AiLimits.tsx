/*
 * Shows the suite's limit at a readable width and keeps no state of its own.
 */
import { SuiteLimit } from '#core/ai/SuiteLimit.tsx'

export default function AiLimits() {
  return (
    <div className="max-w-2xl">
      <SuiteLimit />
    </div>
  )
}
