// The English texts: one file for each namespace, so that each feature keeps its own.
import about from '../locales/en/about.json'
import account from '../locales/en/account.json'
import accountOverride from '../locales/en/accountOverride.json'
import addContent from '../locales/en/addContent.json'
import addInstance from '../locales/en/addInstance.json'
import addServer from '../locales/en/addServer.json'
import blockedMods from '../locales/en/blockedMods.json'
import browse from '../locales/en/browse.json'
import changelog from '../locales/en/changelog.json'
import commandPalette from '../locales/en/commandPalette.json'
import common from '../locales/en/common.json'
import datapacks from '../locales/en/datapacks.json'
import exportContent from '../locales/en/exportContent.json'
import flavorPicker from '../locales/en/flavorPicker.json'
import instanceSettings from '../locales/en/instanceSettings.json'
import instances from '../locales/en/instances.json'
import logUpload from '../locales/en/logUpload.json'
import logViewer from '../locales/en/logViewer.json'
import microsoft from '../locales/en/microsoft.json'
import modpackBrowser from '../locales/en/modpackBrowser.json'
import mods from '../locales/en/mods.json'
import newsCard from '../locales/en/newsCard.json'
import onboarding from '../locales/en/onboarding.json'
import optionalMods from '../locales/en/optionalMods.json'
import page from '../locales/en/page.json'
import play from '../locales/en/play.json'
import preflight from '../locales/en/preflight.json'
import quickSettings from '../locales/en/quickSettings.json'
import screenshots from '../locales/en/screenshots.json'
import serverCard from '../locales/en/serverCard.json'
import servers from '../locales/en/servers.json'
import settings from '../locales/en/settings.json'
import share from '../locales/en/share.json'
import sidebar from '../locales/en/sidebar.json'
import skin from '../locales/en/skin.json'
import tabIntro from '../locales/en/tabIntro.json'
import theme from '../locales/en/theme.json'
import titleBar from '../locales/en/titleBar.json'
import ui from '../locales/en/ui.json'
import updates from '../locales/en/updates.json'
import versionList from '../locales/en/versionList.json'
import versionPicker from '../locales/en/versionPicker.json'
import worlds from '../locales/en/worlds.json'

export const english = {
  about,
  account,
  accountOverride,
  addContent,
  addInstance,
  addServer,
  blockedMods,
  browse,
  changelog,
  commandPalette,
  common,
  datapacks,
  exportContent,
  flavorPicker,
  instanceSettings,
  instances,
  logUpload,
  logViewer,
  microsoft,
  modpackBrowser,
  mods,
  newsCard,
  onboarding,
  optionalMods,
  page,
  play,
  preflight,
  quickSettings,
  screenshots,
  serverCard,
  servers,
  settings,
  share,
  sidebar,
  skin,
  tabIntro,
  theme,
  titleBar,
  ui,
  updates,
  versionList,
  versionPicker,
  worlds,
}
