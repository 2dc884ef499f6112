import { useTranslate } from '../../i18n/TranslationScope'
import { JvmArgsText } from '../../parts/JvmArgsText'
import { BackButton, Button } from '../../ui/Button'
import { StepFrame } from '../../ui/StepFrame'

interface Props {
  title: string
  jvmArgs: string[]
  onBack: () => void
  onConfirm: (taken: boolean) => void
}

/** Java arguments can run any program: they are shown before an instance gets them. */
export function JvmArgs({ title, jvmArgs, onBack, onConfirm }: Props) {
  const t = useTranslate()
  return (
    <StepFrame
      lead={<BackButton onClick={onBack} title={t('common.back')} />}
      title={t('addInstance.jvmArgs.title')}
      subtitle={title}
      footer={
        <>
          <Button onClick={() => onConfirm(false)}>{t('addInstance.jvmArgs.leave')}</Button>
          <Button variant="primary" onClick={() => onConfirm(true)}>
            {t('addInstance.jvmArgs.take')}
          </Button>
        </>
      }
    >
      <p className="mb-3 text-soft">{t('addInstance.jvmArgs.body')}</p>
      <JvmArgsText jvmArgs={jvmArgs} />
    </StepFrame>
  )
}
