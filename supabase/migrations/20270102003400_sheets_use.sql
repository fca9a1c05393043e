-- Two people arrange one dashboard: each writes the widgets that they changed, and the others stay.
-- `p_widgets` holds them by id; one that is null goes. Answers with the layout as it then stands.
create function public.change_dashboard_widgets(p_dashboard_id uuid, p_widgets jsonb)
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
revoke execute on function public.change_dashboard_widgets(uuid, jsonb) from public, anon;
grant execute on function public.change_dashboard_widgets(uuid, jsonb) to authenticated;
