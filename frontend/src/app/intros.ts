import type { Intro } from '../features/onboarding/TabIntro'
import type { ViewId } from '../state/ui'

/** What views say of themselves when the player sees them first. */
export const intros: Partial<Record<ViewId, Intro>> = {
  instances: {
    heading: 'tabIntro.instancesHeading',
    steps: [
      ['tabIntro.instances1Title', 'tabIntro.instances1Body'],
      ['tabIntro.instances2Title', 'tabIntro.instances2Body'],
      ['tabIntro.instances3Title', 'tabIntro.instances3Body'],
    ],
  },
  play: {
    heading: 'tabIntro.playHeading',
    steps: [
      ['tabIntro.play1Title', 'tabIntro.play1Body'],
      ['tabIntro.play2Title', 'tabIntro.play2Body'],
    ],
  },
  mods: {
    heading: 'tabIntro.contentHeading',
    steps: [
      ['tabIntro.content1Title', 'tabIntro.content1Body'],
      ['tabIntro.content2Title', 'tabIntro.content2Body'],
    ],
  },
  worlds: {
    heading: 'tabIntro.worldsHeading',
    steps: [
      ['tabIntro.worlds1Title', 'tabIntro.worlds1Body'],
      ['tabIntro.worlds2Title', 'tabIntro.worlds2Body'],
    ],
  },
  servers: {
    heading: 'tabIntro.serversHeading',
    steps: [
      ['tabIntro.servers1Title', 'tabIntro.servers1Body'],
    ],
  },
  skin: {
    heading: 'tabIntro.skinHeading',
    steps: [
      ['tabIntro.skin1Title', 'tabIntro.skin1Body'],
      ['tabIntro.skin2Title', 'tabIntro.skin2Body'],
      ['tabIntro.skin3Title', 'tabIntro.skin3Body'],
    ],
  },
  screenshots: {
    heading: 'tabIntro.screenshotsHeading',
    steps: [
      ['tabIntro.screenshots1Title', 'tabIntro.screenshots1Body'],
    ],
  },
}
