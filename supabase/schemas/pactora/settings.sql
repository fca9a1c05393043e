-- What a workspace chose ("perm.dualSignature"), else what src/lib/settingDefaults.ts says.
create or replace function app.pactora_setting(p_workspace_id uuid, p_key text) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select value #>> '{}' from public.pactora_settings where workspace_id = p_workspace_id and key = p_key),
    app.setting_defaults() #>> (array['pactora'] || string_to_array(p_key, '.')))
$$;
