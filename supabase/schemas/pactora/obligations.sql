-- What contracts oblige people to, and by when.
create or replace function app.pactora_complete_obligation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.title := trim(new.title);
  if tg_op = 'INSERT' then new.created_by := coalesce(auth.uid(), new.created_by); end if;
  new.completed_at := case when new.status = 'completed' then
    case when tg_op = 'UPDATE' and old.status = 'completed' then old.completed_at else now() end end;
  return new;
end $$;

-- The contract's log tells of them, and whoever is given one hears of it.
create or replace function app.pactora_tell_of_obligation() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_new constant public.pactora_obligations := case when tg_op <> 'DELETE' then new end;
  v_old constant public.pactora_obligations := case when tg_op <> 'INSERT' then old end;
begin
  select * into v from public.pactora_contracts where id = coalesce(new.contract_id, old.contract_id);
  if v.id is null then return null; end if;
  if tg_op = 'DELETE' then
    perform app.happened(v, 'obligation_removed', '{}', jsonb_build_object('message', old.title));
  elsif tg_op = 'INSERT' or new.status <> old.status then
    perform app.happened(v, 'obligation_' || case when tg_op = 'INSERT' then 'added' else new.status end, '{}', jsonb_build_object('message', new.title));
  elsif (new.title, new.due_date) is distinct from (old.title, old.due_date) then
    perform app.happened(v, 'obligation_changed', '{}', jsonb_build_object('message', concat_ws(' → ',
      concat_ws(', ', old.title, app.written_day(old.due_date)), concat_ws(', ', new.title, app.written_day(new.due_date)))));
  end if;
  if v_new.owner_id is distinct from v_old.owner_id and v_new.owner_id is not null then
    perform app.notify(v, 'obligation_given', array[v_new.owner_id], jsonb_build_object(
      'notice', format('“%s” is yours to see to', v_new.title), 'message', v.title, 'place', format('contracts/%s/obligations', v.id)));
  end if;
  return null;
end $$;

-- How many obligations stand where. What is past its day counts as overdue, unless somebody is at it.
create or replace function public.contract_obligation_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('total', count(*),
    'upcoming', count(*) filter (where status = 'upcoming' and not coalesce(is_late, false)),
    'in_progress', count(*) filter (where status = 'in_progress'),
    'overdue', count(*) filter (where status = 'overdue' or status = 'upcoming' and is_late),
    'completed', count(*) filter (where status = 'completed'), 'waived', count(*) filter (where status = 'waived'),
    'ai_extracted', count(*) filter (where ai_extracted))
  from (select *, due_date < (select app.workspace_day(p_workspace_id)) as is_late
    from public.pactora_obligations where workspace_id = p_workspace_id) o
$$;
select app.offer('public.contract_obligation_figures(uuid)', 'authenticated');
