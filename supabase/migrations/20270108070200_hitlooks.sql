-- Every page of a workspace reads its icons. Larger drawings are stored as files.
alter table public.emblaro_icon_overrides
  add constraint is_small check (length(app_id) <= 100 and length(image_url) <= 2000 and length(svg_code) <= 500000) not valid;

-- Anyone can open what lies here, so it holds what the suite stores as logos, and nothing else.
update storage.buckets set allowed_mime_types = '{image/png,image/svg+xml}', file_size_limit = 10000000
where id = 'brand-logos';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.may_use_icons(p_paths text[], p_write boolean) returns boolean
language sql stable set search_path = '' as $$
  select not p_write or not exists (select from public.stored_uploads where path = any (p_paths))
$$;

create or replace function app.is_own_logo(p_key text, p_value jsonb) returns boolean
language sql stable security definer set search_path = '' as $$
  select p_value = jsonb_build_object('logo_id', p_value -> 'logo_id') and exists (select from public.emblaro_logos
    where id = app.as_id(p_value ->> 'logo_id') and workspace_id = app.as_id(substr(p_key, 27)))
$$;

create or replace function app.log_setting() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is not null and not starts_with(coalesce(new.key, old.key), 'emblaro_active_brand_logo:')
    and coalesce(current_setting('app.restoring', true), '') <> 'yes' then
    perform app.log_admin('setting_updated', 'setting', coalesce(new.key, old.key));
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
