import type { ReactNode } from 'react'
import { closeDialog, openDialog } from '../state/ui'
import { ConfirmDialog } from '../ui/Dialog'

export interface Question {
  title: string
  text: ReactNode
  confirm: string
  cancel?: string
  danger?: boolean
}

let questions = 0

/** Answers whether the user agreed. */
export const ask = ({ text, ...question }: Question) =>
  new Promise<boolean>(answer => {
    const name = `question-${++questions}`
    openDialog(
      name,
      <ConfirmDialog {...question} onConfirm={() => answer(true)} onClose={() => closeDialog(name)}>
        {text}
      </ConfirmDialog>,
      () => answer(false), // unless the answer was given before
    )
  })
