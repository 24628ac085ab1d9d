import type { Host } from '../../Host'
import { AssistantAssetManager, ModelType } from './AssistantAssetManager'

const selectedModel = ModelType.OpenChat3_5

export function registerAssistantAssetHandlers(host: Host): void {
  const assets = new AssistantAssetManager({
    profile: host.profile,
    model: selectedModel,
    storageUrl: process.env['VELNOR_MODELS_URL']?.replace(/(?<!\/)\/+$/, '') ?? '',
    send: (event, ...data) => host.appWindows.main?.send(event, ...data),
  })
  host.beforeQuit(() => assets.close())

  host.requests.register('assistantAssetsManager:getModelState', () => assets.state)
  host.requests.register('assistantAssetsManager:fetchModel', () => void assets.fetchModel())
  host.requests.register('assistantAssetsManager:cancelFetchModel', () => void assets.cancelFetch())
  host.requests.register('assistantAssetsManager:deleteModel', () => void assets.deleteModel())
}
