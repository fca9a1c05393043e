import { AppFrame } from '#core/frame/AppFrame.tsx'
import { usePaymentReturn } from './patternly/insights/usePaymentReturn.ts'
import { views } from './views.ts'

/** A law practice: each matter with its papers, hours and deadlines. */
export default function JurivaContent() {
  usePaymentReturn()
  return <AppFrame app="juriva" groups={views} />
}
