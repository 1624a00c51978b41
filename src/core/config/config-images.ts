import { ImageOptions } from '@core/device/image-resizer';
import { Configuration } from './configuration';

type FetchImage = (url: string, options?: ImageOptions) => Promise<string>;

const PARTNER_LOGO_HEIGHT = 50;

/**
 * Replaces the addresses of images with the images themselves, for the time without network: both logos, the first
 * background and the partners' logos. An image that can't be fetched keeps its address; a partner's logo is dropped.
 */
export async function embedImages(
  config: Configuration,
  fetchImage: FetchImage,
  screen: ImageOptions,
): Promise<void> {
  const embed = async (url: string | undefined, options?: ImageOptions, otherwise = url) => {
    if (!isRemote(url)) return url;
    try {
      return await fetchImage(url, options);
    } catch (error) {
      console.error('[config] Failed to fetch image(s):', error);
      return otherwise;
    }
  };
  config.smallLogo = await embed(config.smallLogo);
  config.largeLogo = await embed(config.largeLogo);

  const backgrounds = config.backgroundImages?.slice();
  const first = backgrounds?.findIndex(isRemote) ?? -1;
  if (backgrounds && first >= 0) {
    backgrounds[first] = (await embed(backgrounds[first], screen)) as string;
    config.backgroundImages = backgrounds;
  }
  for (const partner of config.partners ?? []) {
    partner.logo = (await embed(partner.logo, { maxHeight: PARTNER_LOGO_HEIGHT }, '')) || undefined;
  }
}

function isRemote(url: string | undefined): url is string {
  return !!url?.startsWith('http');
}
