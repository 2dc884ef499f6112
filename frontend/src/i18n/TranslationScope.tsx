import { createContext, useCallback, useContext, useMemo, type ReactNode } from 'react'
import { translate, type TextKey, type Values } from './translate'

const Scope = createContext({ locale: 'en', pseudo: false })

/** The language of everything inside. */
export function TranslationScope(props: { locale: string; pseudo: boolean; children: ReactNode }) {
  const { locale, pseudo, children } = props
  const scope = useMemo(() => ({ locale, pseudo }), [locale, pseudo])
  return <Scope value={scope}>{children}</Scope>
}

export const useLocale = () => useContext(Scope).locale

export type Translate = (key: TextKey, vars?: Values) => string

export function useTranslate(): Translate {
  const scope = useContext(Scope)
  return useCallback((key, vars) => translate(key, { ...scope, vars }), [scope])
}
