import { GitBranch } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance, PackBranch } from '../../native/records'
import { call } from '../../native/transport'
import { switchBranch } from '../../state/packs'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { SelectMenu } from '../../ui/SelectMenu'

interface Props {
  instance: Instance
  busy?: boolean
  onSwitched?: () => void
}

/** Moves a packwiz instance to another branch of its repository. The branches are looked for when asked for. */
export function BranchSwitch({ instance: { id, pack, featured, modpack_locked }, busy, onSwitched }: Props) {
  const t = useTranslate()
  const [branches, setBranches] = useState<PackBranch[]>([])
  const [switching, setSwitching] = useState(false)
  if (pack.kind !== 'packwiz') return null
  if (featured) return <p className="text-xs text-muted">{t('instanceSettings.modpack.sourceFixedFeatured')}</p>
  if (modpack_locked) return <p className="text-xs text-muted">{t('instanceSettings.modpack.unlockToSwitch')}</p>

  const find = async () => {
    try {
      const found = await call('list_packwiz_branches', { repo: pack.url })
      setBranches(found)
      if (found.length === 0) showError(t('instanceSettings.modpack.noBranches'))
    } catch (error) {
      showError(error)
    }
  }
  const choose = async (url: string) => {
    if (url === pack.url) return
    setSwitching(true)
    try {
      await switchBranch(id, url)
      onSwitched?.()
    } catch (error) {
      showError(error)
    }
    setSwitching(false)
  }
  if (branches.length === 0)
    return (
      <Button icon={<GitBranch />} disabled={busy} onClick={find}>
        {t('instanceSettings.modpack.switchBranch')}
      </Button>
    )
  return (
    <SelectMenu
      value={pack.url}
      onChange={url => void choose(url)}
      options={branches.map(({ name, pack_url }) => ({ value: pack_url, label: name }))}
      disabled={busy || switching}
      loading={switching}
      label={t('addInstance.branch')}
    />
  )
}
