/** What the desk remembers of lamps that people with phones have lit. */
export interface PhoneLight {
  /** The phone's id by the lamp's. */
  litBy: Readonly<Record<string, string>>;
  /** Those that have just gone dark because somebody else has cleared the programmer. */
  cleared: TouchedLight;
  /** Those that somebody else has just set otherwise. */
  changed: TouchedLight;
}

/** By the lamp's id: whose light it was, and the phone that has cleared or changed it; null when it was the desk. */
export type TouchedLight = Readonly<Record<string, { phone: string; by: string | null }>>;
