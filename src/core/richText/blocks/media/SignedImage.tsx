import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { readFilled } from '#lib/read.ts'
import type { FileAddress, MediaAttributes } from './fileAddress.ts'

interface SignedImageProps {
  attributes: MediaAttributes
  address: FileAddress
}

/** A picture of a text, dimmed until it has its signed address. */
export function SignedImage({ attributes, address: { url, isLoading, error } }: SignedImageProps) {
  const [broken, setBroken] = useState<string>()
  const isFailed = Boolean(error && !url) || (url !== undefined && broken === url)
  const text = (name: string) => readFilled(attributes[name])
  return (
    <>
      <img
        src={url}
        alt={text('alt') ?? ''}
        title={text('title')}
        data-s3-key={text('data-s3-key')}
        data-s3-app={text('data-s3-app')}
        data-s3-workspace={text('data-s3-workspace')}
        onError={() => setBroken(url)}
        className={cn(
          'w-full transition-opacity',
          isLoading && 'min-h-24 bg-muted opacity-50',
          isFailed && 'min-h-16 ring-2 ring-destructive',
        )}
      />
      {isFailed && (
        <p role="alert" className="text-destructive text-xs">
          Couldn't load image (private S3 URL expired or unauthorized).
        </p>
      )}
    </>
  )
}
