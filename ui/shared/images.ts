/** Data addresses, so that printed pages carry their pictures with them. */
export { default as productLogoImage } from '../../assets/kestrane-logo.svg?inline';
export { default as titleBlockLogoImage } from '../../assets/kestrane-title-block.png?inline';
