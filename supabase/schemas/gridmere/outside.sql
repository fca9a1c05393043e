-- A page that becomes private takes its tables along: of their rows only its owner's own webhooks hear from then on.
create or replace function app.tell_rows(p_database_id uuid, p_event text, p_ids uuid[], p_values jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id uuid;
  v_where jsonb;
  v_count constant integer := coalesce(cardinality(p_ids), 0);
  v_data jsonb;
begin
  select w.workspace_id, jsonb_strip_nulls(jsonb_build_object('database_id', p_database_id, 'created_by', p.private_to))
  into v_workspace_id, v_where
  from public.gridmere_webhooks w
  join public.databases d on d.id = w.database_id join public.pages p on p.id = d.page_id
  where w.database_id = p_database_id and w.enabled and p_event = any (w.events)
    and (p.private_to is null or p.private_to = w.created_by) limit 1;
  if v_workspace_id is null or v_count = 0 then return; end if;
  for v_from in 1 .. v_count by 5000 loop
    v_data := jsonb_build_object('table_id', p_database_id, 'row_count', v_count,
      'row_ids', to_jsonb(p_ids[v_from : v_from + 4999]));
    if v_count <= 100 then
      v_data := v_data || jsonb_build_object('rows', coalesce(p_values, public.read_records(p_database_id, p_ids)));
    end if;
    perform app.tell_webhooks('gridmere', v_workspace_id, p_event, v_data, v_where);
  end loop;
end $$;
