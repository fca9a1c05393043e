/*
 * Offers the images of the asset library in a select and hands the chosen one back as a public
 * address, not as an asset id.
 */
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { assets, publicAddress } from './assets.ts'

interface PictureChoiceProps {
  workspaceId: string
  value: string
  onChange: (address: string) => void
}

/** A picture of the asset library. */
export function PictureChoice({ workspaceId, value: stored, onChange }: PictureChoiceProps) {
  const value = publicFileAddress(stored)
  // Other files, such as PDFs, are left out because they cannot be shown as a picture.
  const pictures = assets
    .useList(workspaceId)
    .rows.filter(({ mime_type }) => mime_type.startsWith('image/'))
  const options = pictures.map((asset) => ({ value: publicAddress(asset), label: asset.file_name }))
  // True for an address that matches no image in the library. It is then added as the first
  // option, labelled with itself, so the select can still show the current value.
  const isElsewhere = value !== '' && options.every((option) => option.value !== value)
  return (
    <Field
      label="Picture"
      help={options.length ? undefined : 'Upload pictures under “Assets” first.'}
    >
      <Select
        placeholder="Choose a picture"
        value={value || null}
        onValueChange={onChange}
        options={isElsewhere ? [{ value, label: value }, ...options] : options}
      />
    </Field>
  )
}
