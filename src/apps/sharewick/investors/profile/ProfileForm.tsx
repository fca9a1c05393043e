import type { RowChange } from '#core/data/client.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { type CompanyPublicProfile, profileSlug } from '../../records/publicProfile.ts'

interface ProfileFormProps {
  profile?: CompanyPublicProfile
  companyName: string
  canEdit: boolean
  onSave: (values: RowChange<'sharewick_public_profiles'>) => Promise<unknown>
}

/** "acme.com" is what people type, and a whole address is what a link needs. */
const withScheme = (website: string) =>
  !website || /^https?:\/\//i.test(website) ? website : `https://${website}`

export function ProfileForm({ profile, companyName, canEdit, onSave }: ProfileFormProps) {
  const { values, changed, edit, settle } = useEdits('public-profile', {
    slug: profile?.slug ?? profileSlug(companyName),
    headline: profile?.headline ?? '',
    about: profile?.about ?? '',
    website: profile?.website ?? '',
    is_published: profile?.is_published ?? false,
  })

  const address = publicLink(`/company/${profile?.slug}`)

  const save = async () => {
    const website = withScheme(values.website.trim())
    if (website && !URL.canParse(website)) return { website: 'Enter a web address.' }
    await onSave({
      slug: profileSlug(values.slug),
      headline: values.headline.trim() || null,
      about: values.about.trim() || null,
      website: website || null,
      is_published: values.is_published,
    })
    await settle('sharewick_public_profiles')
  }

  return (
    <Form aria-label="Public profile" onSubmit={save}>
      <Field
        label="Short name"
        name="slug"
        help="Part of the profile's web address: lower-case letters, digits and hyphens."
        disabled={!canEdit}
      >
        <Input
          value={values.slug}
          onValueChange={(slug) => edit({ slug })}
          onBlur={() => changed.includes('slug') && edit({ slug: profileSlug(values.slug) })}
        />
      </Field>
      <Field label="Headline" name="headline" optional disabled={!canEdit}>
        <Input
          maxLength={120}
          placeholder="What the company does, in one line"
          value={values.headline}
          onValueChange={(headline) => edit({ headline })}
        />
      </Field>
      <Field label="About" name="about" optional disabled={!canEdit}>
        <Textarea value={values.about} onChange={(event) => edit({ about: event.target.value })} />
      </Field>
      <Field label="Website" name="website" optional disabled={!canEdit}>
        <Input
          placeholder="https://"
          value={values.website}
          onValueChange={(website) => edit({ website })}
        />
      </Field>
      <Checkbox
        label="Public"
        description="Anyone may read this profile, and people with an account may ask to follow it."
        disabled={!canEdit}
        checked={values.is_published}
        onCheckedChange={(is_published) => edit({ is_published })}
      />
      {profile?.is_published && (
        <p className="flex flex-wrap items-center gap-x-3 text-muted-foreground">
          <a
            href={address}
            target="_blank"
            rel="noreferrer"
            className="break-all text-primary hover:underline"
          >
            {address.replace(/^https?:\/\//, '')}
          </a>
          <Button variant="link" size="sm" className="px-0" onClick={() => copyLink(address)}>
            Copy link
          </Button>
        </p>
      )}
      {canEdit && (
        <Button
          type="submit"
          className="self-start"
          disabled={Boolean(profile) && changed.length === 0}
        >
          Save profile
        </Button>
      )}
    </Form>
  )
}
