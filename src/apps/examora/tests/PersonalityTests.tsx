import { Notice } from '#core/ui/Notice.tsx'
import { Tests } from './TestLibrary.tsx'

/** The part of the library that asks how people are. */
export default function PersonalityTests() {
  return (
    <>
      <Notice>
        These answers are neither right nor wrong, and count for nothing in a result. They are
        something to talk about.
      </Notice>
      <Tests only="personality" />
    </>
  )
}
