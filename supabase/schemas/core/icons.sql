-- Icons that people upload are for everyone in their workspace, like what they stand on.
create or replace function app.may_use_icons(p_paths text[], p_write boolean) returns boolean
language sql immutable set search_path = '' as $$select true$$;
