/** The vendors' public addresses and the form of their keys: what a build for another region would change. */
export const VENDORS = {
  openai: {
    host: "https://api.openai.com",
    keyPrefix: "sk-",
    keyConsole: "https://platform.openai.com/api-keys",
  },
  anthropic: {
    host: "https://api.anthropic.com",
    keyPrefix: "sk-ant-",
    keyConsole: "https://console.anthropic.com/settings/keys",
  },
  deepseek: {
    host: "https://api.deepseek.com",
    keyPrefix: "sk-",
    keyConsole: "https://platform.deepseek.com/api_keys",
  },
  kimi: {
    host: "https://api.moonshot.ai",
    keyPrefix: "sk-",
    keyConsole: "https://platform.moonshot.ai/console/api-keys",
  },
  groq: {
    host: "https://api.groq.com",
    keyPrefix: "gsk_",
    keyConsole: "https://console.groq.com/keys",
  },
  siliconflow: {
    host: "https://api.siliconflow.cn",
    keyPrefix: "sk-",
    keyConsole: "https://cloud.siliconflow.cn/account/ak",
  },
} as const;
