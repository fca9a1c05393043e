-- Since when a contact is known, by the file that brought them.
alter table public.dealwright_contacts add column known_since timestamptz;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.assistra_import_tickets(p_workspace_id uuid, p_tickets jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_ticket public.assistra_tickets;
  v_added public.assistra_tickets[] := '{}';
  v_contact uuid;
  v_created timestamptz;
  v_solved timestamptz;
  v_number int;
begin
  perform app.assistra_require(p_workspace_id, 'editor');
  if jsonb_array_length(p_tickets) > 500 then raise exception 'Bring in at most 500 tickets at a time.' using errcode = 'PT413'; end if;
  perform set_config('app.is_quiet', 'on', true);
  insert into app.assistra_numbers (workspace_id, last_number) values (p_workspace_id, 0) on conflict do nothing;
  -- Those who open tickets of one workspace take turns.
  perform from app.assistra_numbers where workspace_id = p_workspace_id for update;
  for v in select * from jsonb_array_elements(p_tickets) loop
    v_created := least(coalesce((v ->> 'created_at')::timestamptz, now()), now());
    v_solved := case when v ->> 'status' in ('resolved', 'closed') then
      greatest(v_created, least(coalesce((v ->> 'resolved_at')::timestamptz, v_created), now())) end;
    v_contact := app.assistra_contact(p_workspace_id, v -> 'contact');
    continue when exists (
      select from public.assistra_tickets where workspace_id = p_workspace_id and created_at = v_created
        and subject = left(trim(v ->> 'subject'), 500) and contact_id is not distinct from v_contact);
    v_number := nullif((v ->> 'number')::int, 0);
    if v_number is null or v_number not between 1 and 9999999
      or exists (select from public.assistra_tickets where workspace_id = p_workspace_id and ticket_number = v_number)
    then
      v_number := (select last_number + 1 from app.assistra_numbers where workspace_id = p_workspace_id);
    end if;
    update app.assistra_numbers set last_number = greatest(last_number, v_number) where workspace_id = p_workspace_id;
    insert into public.assistra_tickets (workspace_id, ticket_number, subject, description, status, priority, channel, tags, contact_id, assignee_id,
      created_by, created_at, updated_at, resolved_at, closed_at, paused_at, waiting_since, satisfaction_rating)
    select p_workspace_id, v_number, left(trim(v ->> 'subject'), 500), left(coalesce(v ->> 'description', ''), 20000), v ->> 'status', v ->> 'priority',
      coalesce(nullif(v ->> 'channel', ''), 'other'), array(select trim(t) from jsonb_array_elements_text(app.list(v -> 'tags')) with ordinality e (t, n) where trim(t) <> '' order by n),
      v_contact, (select a from unnest(app.assistra_agents(p_workspace_id)) a where a = app.as_id(v ->> 'assignee_id')),
      auth.uid(), v_created, now(), v_solved, case when v ->> 'status' = 'closed' then v_solved end,
      case when v ->> 'status' not in ('new', 'open') then coalesce(v_solved, now()) end,
      case when v ->> 'status' in ('new', 'open') then v_created end, (v ->> 'rating')::int
    returning * into v_ticket;
    if v_solved is not null then
      insert into app.assistra_solutions (ticket_id, solved_at, assignee_id, took) values (v_ticket.id, v_solved, v_ticket.assignee_id, v_solved - v_created);
    end if;
    v_added := v_added || v_ticket;
  end loop;
  if v_added <> '{}' then perform app.happened(v_added, 'created'); end if;
  perform set_config('app.is_quiet', '', true);
  return cardinality(v_added);
end $$;

select app.offer('public.assistra_import_tickets(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
