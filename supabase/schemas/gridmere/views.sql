create or replace function app.keep_one_default_view() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.gridmere_views set is_default = false
  where database_id = new.database_id and is_default and id <> new.id;
  return new;
end $$;

-- The rules of a tab in their new order. Those that the caller doesn't know yet come last, and rules that
-- others have deleted meanwhile are passed over.
create or replace function public.order_sheet_formats(p_database_id uuid, p_ids uuid[]) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.require_table_editor(p_database_id);
  update public.gridmere_formats f set priority = n.place - 1
  from (
    select id, row_number() over (order by array_position(p_ids, id) nulls last, priority, id) place
    from public.gridmere_formats where database_id = p_database_id
  ) n
  where f.id = n.id and f.priority <> n.place - 1;
end $$;
select app.offer('public.order_sheet_formats(uuid,uuid[])', 'authenticated');

create or replace function public.delete_sheet_formats(p_database_id uuid, p_ids uuid[]) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.require_table_editor(p_database_id);
  delete from public.gridmere_formats where database_id = p_database_id and id = any (p_ids);
  perform public.order_sheet_formats(p_database_id, '{}');
end $$;
select app.offer('public.delete_sheet_formats(uuid,uuid[])', 'authenticated');

-- Two people arrange one dashboard: each writes the widgets that they changed, and the others stay.
-- `p_widgets` holds them by id; one that is null goes. Answers with the layout as it then stands.
create or replace function public.change_dashboard_widgets(p_dashboard_id uuid, p_widgets jsonb)
returns jsonb
language plpgsql
set search_path = ''
as $$
declare
  v_held jsonb;
  v_next jsonb;
begin
  select layout -> 'widgets' into v_held
  from public.gridmere_dashboards where id = p_dashboard_id for update;
  if not found then
    raise exception 'This dashboard is gone, or it isn''t yours to change.' using errcode = 'P0002';
  end if;
  if jsonb_typeof(v_held) is distinct from 'array' then
    v_held := '[]';
  end if;
  select coalesce(jsonb_agg(widget order by place), '[]') into v_next
  from (
    select coalesce(p_widgets -> (value ->> 'id'), value) as widget, ordinality as place
    from jsonb_array_elements(v_held) with ordinality
    union all
    select value, 1000000
    from jsonb_each(p_widgets)
    where key not in (
      select value ->> 'id' from jsonb_array_elements(v_held) where value ->> 'id' is not null
    )
  ) as widgets
  where jsonb_typeof(widget) = 'object';
  update public.gridmere_dashboards
  set layout = jsonb_build_object('widgets', v_next) where id = p_dashboard_id;
  return jsonb_build_object('widgets', v_next);
end
$$;
select app.offer('public.change_dashboard_widgets(uuid,jsonb)', 'authenticated');
