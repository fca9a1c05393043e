import { useFrame } from '#core/frame/useFrame.ts'
import { FormDetail } from '../form/FormDetail.tsx'
import { FormsHome } from './FormsHome.tsx'

/** All forms, or the one that the address names. */
export default function FormsView() {
  const { detail } = useFrame()
  const [id, tab] = detail.split('/')
  return id ? <FormDetail key={id} id={id} tab={tab} /> : <FormsHome />
}
