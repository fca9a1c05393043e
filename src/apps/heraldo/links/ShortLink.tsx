import { useEffect } from 'react'
import { useParams } from 'react-router'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { useVisit } from '../parts/useVisit.ts'

/** A short link: counted, and on to where it leads. */
export default function ShortLink() {
  const { code = '' } = useParams()
  const { answer, failure, retry } = useVisit<{ url: string }>({ link: code })
  useEffect(() => {
    if (answer && /^https?:\/\//i.test(answer.url)) location.replace(answer.url)
  }, [answer])
  return failure ? (
    <OutsideMessage title="This link leads nowhere" onRetry={retry}>
      {failure}
    </OutsideMessage>
  ) : null
}
