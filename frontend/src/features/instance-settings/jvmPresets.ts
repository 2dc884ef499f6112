import type { TextKey } from '../../i18n/translate'

const balanced = [
  '-XX:+UseG1GC',
  '-XX:+ParallelRefProcEnabled',
  '-XX:MaxGCPauseMillis=200',
  '-XX:+UnlockExperimentalVMOptions',
  '-XX:+DisableExplicitGC',
]

const aikars = [
  ...balanced,
  '-XX:+AlwaysPreTouch',
  '-XX:G1NewSizePercent=30',
  '-XX:G1MaxNewSizePercent=40',
  '-XX:G1HeapRegionSize=8M',
  '-XX:G1ReservePercent=20',
  '-XX:G1HeapWastePercent=5',
  '-XX:G1MixedGCCountTarget=4',
  '-XX:InitiatingHeapOccupancyPercent=15',
  '-XX:G1MixedGCLiveThresholdPercent=90',
  '-XX:G1RSetUpdatingPauseTimePercent=5',
  '-XX:SurvivorRatio=32',
  '-XX:+PerfDisableSharedMem',
  '-XX:MaxTenuringThreshold=1',
]

export const jvmPresets: { id: string; label: TextKey; args: string[] }[] = [
  { id: 'none', label: 'instanceSettings.jvm.presetNone', args: [] },
  { id: 'balanced', label: 'instanceSettings.jvm.presetBalanced', args: balanced },
  { id: 'aikars', label: 'instanceSettings.jvm.presetAikars', args: aikars },
]

const sorted = (args: string[]) => args.toSorted().join(' ')

/** The preset with these arguments, in whatever order. */
export const matchingPreset = (args: string[]) => jvmPresets.find(preset => sorted(preset.args) === sorted(args))
