-- Makes one investor of two who are the same: what happened with the second, and what they promised and sent, goes to the
-- first, so that the round stays as large as it was. What stands with the first counts, and the second fills its gaps.
create or replace function public.capitra_merge_investors(p_kept uuid, p_gone uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_kept public.capitra_investors;
  v public.capitra_investors;
  v_committed numeric;
begin
  perform from public.capitra_investors where id in (p_kept, p_gone) order by id for update;
  select * into v_kept from public.capitra_investors
  where id = p_kept and deleted_at is null and workspace_id = any (app.my_workspaces('editor'));
  select * into v from public.capitra_investors
  where id = p_gone and id <> p_kept and deleted_at is null and workspace_id = v_kept.workspace_id and round_id = v_kept.round_id;
  if v.id is null then raise exception 'One of them isn’t in this round any more.' using errcode = 'PT404'; end if;
  perform set_config('app.is_quiet', 'on', true);
  v_committed := nullif(coalesce(greatest(v_kept.committed_total, v_kept.wired_total), 0)
    + coalesce(case when v.passed_on is null then greatest(v.committed_total, v.wired_total) else v.wired_total end, 0), 0);
  -- First, so that nothing more is written to them twice. Whoever brings them back brings no money.
  update public.capitra_investors set deleted_at = now(), committed_amount = null, wired_amount = null where id = v.id;

  update public.capitra_activities set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  -- None of their promises was for both: what they promised together is entered, and these stand as they were told.
  update public.capitra_activities set amount = null, details = details || jsonb_build_object('amount', amount)
  where investor_id = v_kept.id and workspace_id = v_kept.workspace_id and type = 'commitment' and amount is not null;
  update public.capitra_letters set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  update public.capitra_entries set data = data || jsonb_build_object('investorId', v_kept.id)
  where workspace_id = v.workspace_id and data ->> 'investorId' = v.id::text;
  update public.capitra_room_visits set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  delete from public.capitra_room_requests r where investor_id = v.id and workspace_id = v.workspace_id
    and exists (select from public.capitra_room_requests where document_id = r.document_id and investor_id = v_kept.id);
  update public.capitra_room_requests set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  -- One link is enough, and the one that people see is the one that they can end.
  update public.capitra_room_links set is_active = false where investor_id = v.id and workspace_id = v.workspace_id
    and exists (select from public.capitra_room_links where investor_id = v_kept.id and is_active);
  update public.capitra_room_links set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  update public.capitra_documents set allowed_investor_ids = array(select distinct unnest(array_replace(allowed_investor_ids, v.id, v_kept.id)))
  where workspace_id = v.workspace_id and v.id = any (allowed_investor_ids);

  update public.capitra_investors i set
    firm = coalesce(nullif(i.firm, ''), v.firm),
    title = coalesce(nullif(i.title, ''), v.title),
    email = coalesce(nullif(i.email, ''), v.email),
    phone = coalesce(nullif(i.phone, ''), v.phone),
    intro_source = coalesce(nullif(i.intro_source, ''), v.intro_source),
    thesis_fit_score = coalesce(i.thesis_fit_score, v.thesis_fit_score),
    check_size_min = coalesce(i.check_size_min, v.check_size_min),
    check_size_max = coalesce(i.check_size_max, v.check_size_max),
    owner_id = coalesce(i.owner_id, v.owner_id),
    sector_focus = array(select distinct unnest(i.sector_focus || v.sector_focus)),
    stage_focus = array(select distinct unnest(i.stage_focus || v.stage_focus)),
    portfolio_companies = array(select distinct unnest(i.portfolio_companies || v.portfolio_companies)),
    tags = array(select distinct unnest(i.tags || v.tags)),
    notes = left(concat_ws(e'\n\n', nullif(i.notes, ''), nullif(v.notes, '')), 100000),
    last_contact_date = greatest(i.last_contact_date, v.last_contact_date),
    next_follow_up_date = least(i.next_follow_up_date, v.next_follow_up_date),
    details = v.details || i.details,
    reached = v.reached || i.reached,
    committed_amount = v_committed,
    -- Their logged wires came along.
    wired_amount = nullif(coalesce(i.wired_amount, 0) + coalesce(v.wired_amount, 0), 0),
    stage = case when i.stage = 'wired' and coalesce(v_kept.wired_total, 0) + coalesce(v.wired_total, 0) < v_committed then 'committed' else i.stage end
  where i.id = v_kept.id;
end $$;
select app.offer('public.capitra_merge_investors(uuid,uuid)', 'authenticated');
