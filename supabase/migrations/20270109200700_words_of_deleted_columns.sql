-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.change_table(
  p_database_id uuid, p_change jsonb, p_writer text default '',
  p_before jsonb default null, p_change_id uuid default null, p_author uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_count bigint;
  v_outcome jsonb := app.begin_change(p_change_id, p_author);
  v_settled jsonb;
begin
  if v_outcome is not null then return v_outcome; end if;
  v_outcome := '{}';
  perform app.require_table_editor(p_database_id);
  perform set_config('app.writer', coalesce(p_writer, ''), true);

  if p_change ? 'columns' then
    insert into public.database_properties (id, database_id, name, type, options, position, is_title)
    select coalesce(c.id, gen_random_uuid()), p_database_id, c.name, coalesce(c.type, 'text'), coalesce(c.options, '{}'),
      coalesce(c.position, 0), coalesce(c.is_title, false)
    from jsonb_to_recordset(p_change -> 'columns') c
      (id uuid, name text, type text, options jsonb, position integer, is_title boolean)
    on conflict (id) do nothing;
  end if;
  if p_change ? 'properties' then
    update public.database_properties p set
      name = coalesce(c.value ->> 'name', p.name),
      type = coalesce(c.value ->> 'type', p.type),
      position = coalesce((c.value ->> 'position')::integer, p.position),
      options = (p.options || coalesce(c.value -> 'options', '{}'))
        - array(select key from jsonb_each(coalesce(c.value -> 'options', '{}')) where value = 'null')
    from jsonb_each(p_change -> 'properties') c where p.id = c.key::uuid and p.database_id = p_database_id;
    get diagnostics v_count = row_count;
    if v_count < (select count(*) from jsonb_object_keys(p_change -> 'properties')) then
      raise exception 'A column was deleted meanwhile.' using errcode = '23503';
    end if;
  end if;
  if p_change ? 'dropped' then
    delete from public.database_properties where database_id = p_database_id
      and id = any (array(select jsonb_array_elements_text(p_change -> 'dropped'))::uuid[]);
  end if;

  if p_change ? 'removed' then
    with stayed as materialized (
      select r.id from public.database_rows r join app.unpack_rows(p_before -> 'removed', false) b using (id)
      where r.database_id = p_database_id and jsonb_strip_nulls(r.data) <> b.data
    ), gone as (
      delete from public.database_rows where database_id = p_database_id
        and id = any (array(select jsonb_array_elements_text(p_change -> 'removed'))::uuid[])
        and id not in (select id from stayed)
    )
    select jsonb_build_object('stayed', coalesce(jsonb_agg(id), '[]')) into v_outcome from stayed;
  end if;
  if p_change ? 'added' then
    -- Sent again after a lost answer, they may be there already.
    insert into public.database_rows (id, database_id, data, position, created_by)
    select r.id, p_database_id, r.data, coalesce(r.place, r.n), auth.uid() from app.unpack_rows(p_change -> 'added', false) r
    on conflict (id) do nothing;
    get diagnostics v_count = row_count;
    if v_count < app.count_packed(p_change -> 'added') and exists (
      select from public.database_rows r join app.unpack_rows(p_change -> 'added', false) a using (id)
      where r.database_id <> p_database_id) then
      raise exception 'These rows belong to another table.' using errcode = '23505';
    end if;
  end if;
  -- Cells of a deleted column would be seen by nobody, and their author would take them for stored.
  if p_change ? 'changed' and p_before is not null and not p_change ? 'dropped'
    and app.count_packed(p_change -> 'changed') > 0 and not exists (
      select from app.unpack_rows(p_change -> 'changed', true) c
      where c.place is not null or c.data = '{}'
        or c.data ?| array(select id::text from public.database_properties where database_id = p_database_id))
  then
    raise exception 'Somebody deleted this column.' using errcode = 'PT422';
  end if;
  if p_change ? 'changed' and p_before is not null then
    -- Nobody may come in between. In one order for everyone, or two people would wait for each other.
    perform from public.database_rows
    where id in (select id from app.unpack_rows(p_change -> 'changed', true)) and database_id = p_database_id
    order by id for update;
    with settled as materialized (
      select * from app.settle_cells(p_database_id, p_change -> 'changed', p_before -> 'changed')
    ), written as (
      update public.database_rows r set data = r.data || s.data, position = coalesce(s.place, r.position)
      from settled s where r.id = s.id and r.database_id = p_database_id and (s.data <> '{}' or s.place is not null)
    )
    select jsonb_build_object('disputed', coalesce(jsonb_object_agg(id, disputed) filter (where disputed is not null), '{}'),
      'gone', coalesce(jsonb_agg(id) filter (where is_gone), '[]')) into v_settled from settled;
    v_outcome := v_outcome || v_settled;
  elsif p_change ? 'changed' then
    update public.database_rows r set data = r.data || c.data, position = coalesce(c.place, r.position)
    from app.unpack_rows(p_change -> 'changed', true) c where r.id = c.id and r.database_id = p_database_id;
    get diagnostics v_count = row_count;
    if v_count < app.count_packed(p_change -> 'changed') then
      raise exception 'A row was deleted meanwhile, so nothing was changed.' using errcode = '23503';
    end if;
  end if;
  perform set_config('app.writer', '', true);
  return app.end_change(p_change_id, v_outcome);
end $$;

select app.offer('public.change_table(uuid,jsonb,text,jsonb,uuid,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
