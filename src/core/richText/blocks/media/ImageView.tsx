import type { NodeViewProps } from '@tiptap/react'
import { PictureInPicture2 } from 'lucide-react'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { MediaFrame } from './MediaFrame.tsx'
import { SignedImage } from './SignedImage.tsx'
import { useSignedFile } from './useSignedFile.ts'

export function ImageView(view: NodeViewProps) {
  const { attrs } = view.node
  const address = useSignedFile(attrs)
  return (
    <MediaFrame
      {...view}
      label="Picture"
      isSizable
      tools={
        <Popover
          align="end"
          className="w-72"
          trigger={<IconButton icon={PictureInPicture2} label="Describe picture" size="icon-sm" />}
        >
          <Field label="Description" help="Read out to people who can’t see the picture.">
            <Input
              value={String(attrs.alt ?? '')}
              onValueChange={(alt) => view.updateAttributes({ alt })}
            />
          </Field>
        </Popover>
      }
    >
      <SignedImage attributes={attrs} address={address} />
    </MediaFrame>
  )
}
