import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMatch } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { toast } from '#core/ui/toast.tsx'

const answers: Record<string, (company: string) => string> = {
  approved: (company) => `You follow ${company}.`,
  declined: (company) => `${company} has declined your request.`,
}

/** Opens by the link of a public profile, and asks the company whether this person may follow it. */
export function FollowRequest() {
  const asked = useMatch('/sharewick/follow/:slug')?.params.slug
  // The shell writes its own place into the address as soon as it opens.
  const [last, setLast] = useState(asked)
  if (asked && asked !== last) setLast(asked)
  const [closed, setClosed] = useState<string>()
  const slug = last === closed ? undefined : last
  const { data: profile } = useQuery({
    queryKey: ['sharewick-published-profile', slug],
    enabled: slug !== undefined,
    queryFn: async () => {
      const found = await supabase.rpc('sharewick_public_profile', { p_slug: slug! })
      return dataOf(found)?.[0] ?? null
    },
  })
  if (!slug || profile === undefined) return null
  const name = profile?.company_name ?? 'The company'
  const ask = async () => {
    const status = dataOf(await supabase.rpc('sharewick_request_follow', { p_slug: slug }))
    toast.success(answers[status ?? '']?.(name) ?? `${name} has your request, and will decide.`)
  }
  return (
    <FormDialog
      size="sm"
      title={profile ? `Follow ${name}?` : 'No such company'}
      description={
        profile
          ? 'The company sees your name and e-mail address, and decides.'
          : 'Nobody has published a profile under this address.'
      }
      submitLabel="Ask to follow"
      canSubmit={profile !== null}
      onSubmit={ask}
      onClose={() => setClosed(slug)}
    >
      {profile?.headline && <p>{profile.headline}</p>}
    </FormDialog>
  )
}
