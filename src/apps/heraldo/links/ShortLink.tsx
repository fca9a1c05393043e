/*
 * Asks heraldo-visit for the address behind the code in the path, then swaps the page for it.
 */
import { useEffect } from 'react'
import { useParams } from 'react-router'
import { SharedView } from '#core/outside/SharedView.tsx'

/** A short link: counted, and on to where it leads. */
export default function ShortLink() {
  const { code = '' } = useParams()
  return (
    <SharedView<{ url: string }>
      from="heraldo-visit"
      link={{ link: code }}
      noun="link"
      titleOf={() => 'Link'}
      loading={null}
    >
      {({ url }) => <Onward to={url} />}
    </SharedView>
  )
}

function Onward({ to }: { to: string }) {
  useEffect(() => {
    // Replacing the entry keeps Back from landing here and being sent on again.
    if (/^https?:\/\//i.test(to)) location.replace(to)
  }, [to])
  return null
}
