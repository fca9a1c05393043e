import { useFrame } from '#core/frame/useFrame.ts'
import { ContractDetail } from '../contract/ContractDetail.tsx'
import { ContractList } from './ContractList.tsx'

/** All contracts, or the one that the address names. */
export default function ContractsView() {
  const { detail } = useFrame()
  const [id, tab] = detail.split('/')
  if (!id || id === 'new') return <ContractList isAdding={id === 'new'} />
  return <ContractDetail key={id} id={id} tab={tab} />
}
