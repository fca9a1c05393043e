-- A table on a page has several views, each with a name, a layout and what that layout needs. A column that
-- is gone counts as not chosen, so the ids of columns stand here without a reference.
alter table public.database_views
  add column name text not null default 'Table' check (btrim(name) <> ''),
  add column type text not null default 'table'
    check (type in ('table', 'board', 'calendar', 'timeline', 'gallery', 'list')),
  add column position integer not null default 0,
  add column property_order uuid[] not null default '{}',
  add column group_by_property_id uuid,
  add column date_property_id uuid,
  add column start_date_property_id uuid,
  add column end_date_property_id uuid,
  add column cover_property_id uuid;

-- Gives some rows other places, as {row: place}. Moving a card changes those that it passes, not all.
create function public.place_rows(p_database_id uuid, p_places jsonb) returns uuid[] language sql set search_path = '' as $$
  with placed as (
    update public.database_rows r set position = p.value::integer from jsonb_each_text(p_places) p
    where r.id = p.key::uuid and r.database_id = p_database_id returning r.id
  ) select coalesce(array_agg(id), '{}') from placed
$$;
select app.offer('public.place_rows(uuid, jsonb)', 'authenticated');

create function public.order_database_views(p_database_id uuid, p_ids uuid[]) returns void language sql set search_path = '' as $$
  update public.database_views v set position = o.n - 1 from unnest(p_ids) with ordinality o (id, n)
  where v.id = o.id and v.database_id = p_database_id and v.position <> o.n - 1
$$;
select app.offer('public.order_database_views(uuid, uuid[])', 'authenticated');
