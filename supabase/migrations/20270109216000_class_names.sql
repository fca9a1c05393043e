-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.class_type_of(p_name text) returns text language sql immutable set search_path = '' as $$
  -- "Series A" and "Seed" are sold to investors, who are paid before the common holders.
  select case when p_name ~* 'pr[eé]f|vorzug|優先|\mseries\M|^\s*seed\M' then 'preferred' when p_name ~* 'option|pool|新株予約権' then 'option_pool' else 'common' end
$$;
set check_function_bodies = on;
-- End of the functions.
