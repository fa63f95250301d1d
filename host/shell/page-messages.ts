// What the shell and its own script in each page tell each other.

export interface PageSetup {
  windowId: string;
  title: string;
  origin: string;
  token: string;
}
