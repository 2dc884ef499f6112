import { FileArchive, GitBranch } from 'lucide-react'
import { useRef, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { pickPackwizZip } from '../../native/files'
import { isGithubAddress, packwizWiki, unsupWiki } from '../../native/links'
import type { PackBranch } from '../../native/records'
import { call } from '../../native/transport'
import { openExternal } from '../../state/openExternal'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { FormField, ToggleRow } from '../../ui/fields'
import { SelectMenu } from '../../ui/SelectMenu'
import { Form } from './Form'
import { packFileAt, type PackFile, type PackRequest } from './flow'

interface Props {
  onRequest: (request: PackRequest) => void
  onFile: (file: PackFile) => void
}

/** A packwiz pack by its address, by a branch of its repository, or from a zip file. */
export function PackwizTab({ onRequest, onFile }: Props) {
  const t = useTranslate()
  const [address, setAddress] = useState('')
  const [branches, setBranches] = useState<PackBranch[] | null>(null)
  const [branch, setBranch] = useState<string | null>(null)
  const [unsup, setUnsup] = useState(true)
  const [key, setKey] = useState('')
  const url = address.trim()
  const hasBranches = isGithubAddress(url)
  // The search may fail where the file itself can be read, as GitHub limits how often one may ask.
  const isFile = url.endsWith('/pack.toml') && (url.includes('/raw/') || branches !== null)
  const packUrl = branch ?? (hasBranches && !isFile ? null : url || null)
  const publicKey = unsup ? key.trim() || null : null

  const typed = useRef('')
  const edit = (text: string) => {
    typed.current = text
    setAddress(text)
    setBranches(null)
    setBranch(null)
  }
  const findBranches = async () => {
    const isLate = () => typed.current !== address // the answer is for another repository
    try {
      const found = await call('list_packwiz_branches', { repo: url })
      if (isLate()) return
      if (found.length === 0) showError(t('addInstance.noBranches'))
      setBranches(found)
      setBranch((found.find(({ name }) => name === 'main' || name === 'master') ?? found[0])?.pack_url ?? null)
    } catch (error) {
      if (isLate()) return
      setBranches([])
      showError(error)
    }
  }
  const add = () => packUrl && onRequest({ kind: 'packwiz', url: packUrl, name: '', unsup, publicKey, meta: null })
  const pickZip = async () => {
    const path = await pickPackwizZip().catch(showError)
    if (path) onFile({ ...packFileAt(path), packwiz: { unsup, publicKey } })
  }
  const link = (text: string, to: string) => (
    <button type="button" onClick={() => openExternal(to)} className="text-accent hover:underline">
      {text}
    </button>
  )
  return (
    <Form
      footer={
        <Button variant="primary" disabled={packUrl === null} onClick={add}>
          {t('addInstance.addPackwiz')}
        </Button>
      }
    >
      <p className="text-soft">
        {t('addInstance.pwDesc1')}
        <code className="font-mono text-fg">pack.toml</code>
        {t('addInstance.pwDesc2')}
        <strong className="font-medium text-fg">{t('addInstance.pwRepo')}</strong>
        {t('addInstance.pwDesc3')}
      </p>
      <FormField label={t('addInstance.pwUrlLabel')}>
        <div className="flex gap-2">
          <input
            autoFocus
            value={address}
            onChange={event => edit(event.target.value)}
            onKeyDown={event => event.key === 'Enter' && (packUrl ? add() : url && void findBranches())}
            placeholder="https://github.com/owner/pack  or  https://…/pack.toml"
            aria-label={t('addInstance.pwUrlLabel')}
            spellCheck={false}
            className="field min-w-0 grow"
          />
          {hasBranches && !branches?.length && (
            <Button icon={<GitBranch />} onClick={findBranches}>
              {t('addInstance.findBranches')}
            </Button>
          )}
        </div>
      </FormField>
      {branches && branches.length > 0 && (
        <FormField label={t('addInstance.branch')}>
          <SelectMenu
            value={branch}
            onChange={setBranch}
            options={branches.map(({ name, pack_url }) => ({ value: pack_url, label: name }))}
            label={t('addInstance.branch')}
          />
        </FormField>
      )}
      <ToggleRow
        label={t('addInstance.unsupEnable')}
        description={
          <>
            {t('addInstance.unsupDesc1')}
            <code className="font-mono">unsup.toml</code>
            {t('addInstance.unsupDesc2')}unsup{t('addInstance.unsupDesc3')}
          </>
        }
        checked={unsup}
        onChange={setUnsup}
      />
      {unsup && (
        <FormField
          label={
            <>
              {t('addInstance.pubKeyLabel')}
              <code className="font-mono">unsup.sig</code>
            </>
          }
        >
          <input
            value={key}
            onChange={event => setKey(event.target.value)}
            placeholder="ed25519 …  or  signify …"
            aria-label={`${t('addInstance.pubKeyLabel')}unsup.sig`}
            spellCheck={false}
            className="field font-mono text-xs"
          />
        </FormField>
      )}
      <div className="flex items-center gap-3 text-2xs text-muted before:h-px before:grow before:bg-edge after:h-px after:grow after:bg-edge">
        {t('addInstance.orSeparator')}
      </div>
      <Button icon={<FileArchive />} onClick={pickZip}>
        {t('addInstance.importPackwizZip')}
      </Button>
      <p className="mt-auto flex gap-5 text-xs">
        {link(t('addInstance.packwizWiki'), packwizWiki)}
        {link(t('addInstance.unsupWiki'), unsupWiki)}
      </p>
    </Form>
  )
}
