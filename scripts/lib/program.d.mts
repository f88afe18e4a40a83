export interface ProgramCommand {
  command: string;
  args: string[];
  env: NodeJS.ProcessEnv;
}

export function programCommand(args: string[], folder?: string): ProgramCommand;
