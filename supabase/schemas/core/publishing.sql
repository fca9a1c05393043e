create or replace function app.is_all_published() returns boolean
language sql stable security definer set search_path = '' as $$select not exists (select from app.unpublished_rows)$$;
grant execute on function app.is_all_published() to authenticated;

create or replace function app.unpublished_ids() returns setof uuid
language sql stable security definer set search_path = '' as $$select id from app.unpublished_rows$$;
grant execute on function app.unpublished_ids() to authenticated;
