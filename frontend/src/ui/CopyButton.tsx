import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { copyText } from '../native/links'
import { Button } from './Button'

interface Props {
  /** What to copy, once it is asked for. */
  text: () => string | Promise<string>
  size?: 'sm' | 'md'
}

export function CopyButton({ text, size }: Props) {
  return <CopyAnythingButton size={size} copy={async () => copyText(await text())} />
}

interface CopyAnythingProps {
  /** Answers whether it worked. */
  copy: () => Promise<boolean>
  size?: 'sm' | 'md' | undefined
}

export function CopyAnythingButton({ copy, size = 'md' }: CopyAnythingProps) {
  const t = useTranslate()
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), 1500)
    return () => clearTimeout(timer)
  }, [copied])
  return (
    <Button size={size} icon={copied ? <Check className="text-patina-400" /> : <Copy />} onClick={async () => setCopied(await copy())}>
      <span
        data-else={t(copied ? 'screenshots.copy' : 'screenshots.copiedLabel')} // has its room all the time
        className="grid justify-items-center after:invisible after:h-0 after:content-[attr(data-else)]"
      >
        {t(copied ? 'screenshots.copiedLabel' : 'screenshots.copy')}
      </span>
    </Button>
  )
}
