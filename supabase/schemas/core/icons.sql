-- Icons that people upload are for everyone in their workspace, like what they stand on. So none is replaced or
-- removed once it is stored: it would change unseen wherever it is shown, for people with a link, too.
create or replace function app.may_use_icons(p_paths text[], p_write boolean) returns boolean
language sql stable set search_path = '' as $$
  select not p_write or not exists (select from public.stored_uploads where path = any (p_paths))
$$;
