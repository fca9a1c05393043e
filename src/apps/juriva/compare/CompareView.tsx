import { useFrame } from '#core/frame/useFrame.ts'
import { JurivaDocCompare } from './JurivaDocCompare.tsx'

/** The way back from a comparison leads to the documents. */
export default function CompareView() {
  const { open } = useFrame()
  return <JurivaDocCompare onBack={() => open('documents')} />
}
