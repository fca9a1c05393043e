-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.versalo_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path left join public.versalo_projects p
      on p.id = app.as_id(split_part(path, '/', 3)) and p.workspace_id = app.as_id(split_part(path, '/', 1))
    where p.id is null or p_write and exists (
      select from public.versalo_files f where f.project_id = p.id and f.workspace_id || '/versalo/' || f.storage_path = path))
$$;
set check_function_bodies = on;
-- End of the functions.
